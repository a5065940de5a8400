// The response times of the local agent tools, in the built application without a window.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { endApps, eventually, startApp } from '@/e2e/app';

export async function run() {
  const app = startApp({ args: ['--background'] });
  const { endpoint, token } = await eventually('the tools are there', () =>
    JSON.parse(readFileSync(join(app.folder, 'local-mcp-state.json'), 'utf8')),
  );
  const call = async (name: string, args: object = {}) => {
    const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name, arguments: args } });
    const response = await fetch(endpoint, { method: 'POST', headers: { Authorization: `Bearer ${token}` }, body });
    const message = (await response.json()) as {
      readonly result: { readonly structuredContent: { readonly material: { readonly id: string } } };
    };
    return message.result.structuredContent;
  };
  const median = async (count: number, work: (index: number) => Promise<unknown>) => {
    const times: number[] = [];
    for (let index = 0; index < count; index++) {
      const start = performance.now();
      await work(index);
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[count >> 1] ?? 0;
  };
  const path = join(app.folder, 'photo.png');
  writeFileSync(path, await sharp('desktop/main/assets/app-icon.png').resize(1024, 1024).toBuffer());
  const { material } = (await call('glimbra_material_import', { path })) as {
    readonly material: { readonly id: string };
  };
  await call('glimbra_material_select', { id: material.id });
  const restyle = (iconScale: number) => call('glimbra_style_update', { processingOptions: { iconScale } });
  const report = (name: string, time: number) => console.log(`${name.padEnd(44)} ${time.toFixed(1).padStart(8)} ms`);
  await call('glimbra_preview_render', { size: 512 }); // starts the hidden page that draws
  report('a request without a tool', await median(50, () => fetch(endpoint).then((response) => response.text())));
  report('a style change (goal 5 ms)', await median(50, restyle));
  const draw = async (index: number) => {
    await restyle(index + 50);
    await call('glimbra_preview_render', { size: 512 });
  };
  report('a 512-pixel icon, page awake (goal 500 ms)', await median(9, draw));
  await endApps();
}
