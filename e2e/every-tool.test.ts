// Calls each tool once, as the agent of a signed-in user.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import { type Service, startService } from '@/service';
import { connectAgent } from './agent';
import { endApps, eventually } from './app';
import { startSignedIn } from './signed-in';

/**
 * A single test connects as an agent and calls the tools in an order in which earlier results feed
 * later calls: an imported image is styled and exported, a generated image becomes the material
 * for the AI tools, and an icon set is changed step by step. Each call goes through `use`, which
 * records the tool's name and fails on an error result. At the end, the record is compared with
 * the server's own list of tools, so that a tool without a call here can't go unnoticed.
 */
const folder = mkdtempSync(join(tmpdir(), 'glimbra-every-tool-'));
let service: Service;
afterEach(async () => {
  await endApps();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

test('every listed tool works', { timeout: 300_000 }, async () => {
  service = await startService();
  const { app } = await startSignedIn(service);
  const { client, token, call } = await connectAgent(app);
  const called = new Set<string>();
  /** Resolves to the text at a path in the result, such as "material.id". */
  const use = async (tool: string, args: Record<string, unknown> = {}, path = ''): Promise<string> => {
    const name = `glimbra_${tool}`;
    called.add(name);
    const result = await call(tool, args);
    // On an error, the left side also contains the tool's message, so the failed comparison shows
    // it.
    expect(result.isError ? [name, result.content] : [name]).toEqual([name]);
    // Follows the path key by key: "jobs.0.status" reads `jobs`, then its first element, then
    // `status`. `Object(value)` turns undefined into an empty object, so a missing step gives the
    // text "undefined" instead of an exception.
    const data: unknown = path.split('.').reduce<unknown>((value, key) => Object(value)[key], result.structuredContent);
    return String(data);
  };
  const finish = (jobId: string, path = '') =>
    eventually('the job is done', async () => {
      const isDone = (await use('ai_get_job', { jobId }, 'jobs.0.status')) === 'completed';
      // False keeps the wait going. Once the job is completed, it is read again for the text at
      // `path`, and `|| true` ends the wait even if that text is empty.
      return isDone && ((await use('ai_get_job', { jobId }, path)) || true);
    });

  const logo = join(folder, 'logo.png');
  const pixels = sharp({ create: { width: 96, height: 64, channels: 4, background: '#f97316' } });
  writeFileSync(logo, await pixels.png().toBuffer());
  await use('desktop_status');
  const id = await use('material_import', { path: logo }, 'material.id');
  await use('material_list');
  await use('material_rename', { id, displayName: 'Logo' });
  await use('material_select', { id });
  await use('style_get_state');
  await use('style_update', { selectedPresets: ['web'] });
  // The next four calls share the layer `top`, so it has to be added first and deleted last.
  await use('style_layer_add', { layer: { id: 'top', color: '#112233FF' } });
  await use('style_layer_update', { layerId: 'top', patch: { margin: 10 } });
  await use('style_layer_reorder', { orderedIds: ['top'] });
  await use('style_layer_delete', { layerId: 'top' });
  await use('style_reset');
  await use('project_create');
  // Opens the project by the path that the save reports, not by the one it was given.
  const project = await use('project_save', { path: join(folder, 'logo.glimbra') }, 'saved.path');
  await use('project_open', { path: project });
  await use('preview_render', { size: 32 });
  await use('export_png', { size: 32, outputPath: join(folder, 'icon.png') });
  await use('export_icon_pack', { outputDirectory: join(folder, 'icons') });
  await use('vectorize_local', { outputPath: join(folder, 'icon.svg') });
  await use('image_edit_basic', { crop: { size: 0.5, unit: 'relative' } });
  await use('history_list');
  // No entry has this id, and the call must still succeed.
  await use('history_delete', { id: 'none' });

  await use('ai_list_models');
  // The inner call gives the id of the job, and `finish` waits for that job and gives the id of
  // its first image.
  const imageId = await finish(await use('ai_generate', { prompt: 'A fox' }, 'jobId'), 'jobs.0.images.0.id');
  const result = { imageId, imageUrl: `/api/static/image/${imageId}` };
  // Makes the generated image a material. The AI calls below all work on it, so each would fail
  // without this one.
  const materialId = await use('ai_edit_select_iteration', result, 'material.id');
  await finish(await use('ai_upscale', { materialId }, 'jobId'));
  await finish(await use('ai_vectorize', { materialId }, 'jobId'));
  await finish(await use('ai_repaint', { materialId, prompt: 'In red' }, 'jobId'));
  const editSetId = await use('ai_edit', { materialId, prompt: 'In blue' }, 'editSetId');
  await use('ai_edit_get_set', { editSetId });
  const setId = await use('ai_segment', { materialId, numLayers: 2 }, 'setId');
  const layerId = await eventually('there are layers', async () => {
    const first = await use('ai_segment_get_set', { setId }, 'layers.0.id');
    // `use` returns text, so a layer that isn't there yet is the word "undefined". It has to
    // become false, or the wait would end with it as an id.
    return first !== 'undefined' && first;
  });
  await use('ai_segment_update_layers', { setId, hiddenLayerIds: [layerId] });
  await use('ai_segment_render_composite', { setId, outputPath: join(folder, 'layers.png') });
  await use('ai_segment_save_composite', { setId });
  await use('ai_edit_delete_iteration', { imageId });

  // Takes a set that is listed before `iconset_generate` runs, so the calls below needn't wait for
  // a new one.
  const sheet = { materialId: await use('iconset_list', {}, 'collections.0.materialId') };
  await use('iconset_generate', { name: 'Set', icons: ['home'], style: 'outline', prompt: 'Simple' });
  await use('iconset_generation_status');
  await use('iconset_inspect', sheet);
  await use('iconset_rename', { ...sheet, name: 'New' });
  await use('iconset_edit_item', { ...sheet, index: 0, name: 'house' });
  await use('iconset_groups', { ...sheet, groups: [{ id: 'g', name: 'G', icons: [0] }] });
  await use('iconset_regenerate_item', { ...sheet, index: 0 });
  await use('iconset_revise', { ...sheet, operation: 'append', icons: ['star'] });
  await use('iconset_export', { ...sheet, outputPath: join(folder, 'set.zip') });
  await use('iconset_open', sheet);
  // The deletions come last, because the calls above need the set and the imported image.
  await use('iconset_delete', sheet);
  await use('material_delete', { id });

  const { tools } = await client.listTools();
  // Keeps the order of the server's list. A tool that is added later appears here and fails the
  // test until it is called above or named below.
  const left = tools.map(({ name }) => name).filter((name) => !called.has(name));
  // These need a failed job and an export of the editor.
  expect(left).toEqual(['glimbra_ai_job_dismiss', 'glimbra_history_restore']);
  // Checks everything the application has printed during all these calls, so the agent's token
  // mustn't turn up in any message.
  expect(app.output).not.toContain(token);
  await client.close();
});
