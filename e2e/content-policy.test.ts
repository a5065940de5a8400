// Content from files and responses can neither run in a page nor contact other servers.
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { endApps, startApp } from './app';

// One page tries to fetch, to run scripts and a worker, and to load images, and reports for each
// whether it worked. A local server on another port plays the foreign server and records whatever
// reaches it. It answers everything with 200 and allows all origins, so a refusal can't be due to
// its answers. Imported SVGs then try to make the page open a connection, and the record must
// still be empty at the end.
afterAll(endApps);

test('pages run only their own scripts and WebAssembly, and load nothing from other servers', async () => {
  const calls: (string | undefined)[] = [];
  const foreignServer = createServer(({ url }, response) => {
    calls.push(url);
    response.writeHead(200, { 'access-control-allow-origin': '*' }).end();
  });
  // Counts bare connections too, since a preconnect opens one without sending a request.
  foreignServer.on('connection', () => calls.push('connection'));
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  foreignServer.listen(0, '127.0.0.1');
  await once(foreignServer, 'listening');
  const { port } = foreignServer.address() as AddressInfo;
  const page = await startApp().page();

  const results = await page.evaluate(async (origin) => {
    // Elements are added to the document because a script isn't fetched before that. Both outcomes
    // resolve, so a refusal is a result to compare and not an exception that ends the checks.
    const load = (element: HTMLElement) =>
      new Promise((resolve) => {
        element.onload = () => resolve('loaded');
        element.onerror = () => resolve('refused');
        document.body.append(element);
      });
    const create = <Name extends keyof HTMLElementTagNameMap>(name: Name, properties: object) =>
      Object.assign(document.createElement(name), properties);
    const blob = URL.createObjectURL(new Blob(['postMessage("runs")'], { type: 'text/javascript' }));
    const module = Uint8Array.of(0, 97, 115, 109, 1, 0, 0, 0);
    // An inline script runs while it is being inserted, so the flag on `window` can be read right
    // after this.
    document.body.append(create('script', { textContent: 'window.isForeign = true' }));
    return {
      fetch: await fetch(`${origin}/fetch`).then(
        () => 'loaded',
        () => 'refused',
      ),
      image: await load(create('img', { src: `${origin}/image` })),
      script: await load(create('script', { src: `${origin}/script` })),
      inlineScript: 'isForeign' in window ? 'runs' : 'refused',
      worker: await new Promise((resolve) => {
        const worker = new Worker(blob);
        worker.onmessage = () => resolve('runs');
        worker.onerror = () => resolve('refused');
      }),
      dataImage: await load(create('img', { src: 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>' })),
      engine: await WebAssembly.compile(module).then(() => 'runs'),
    };
  }, `http://127.0.0.1:${port}`);
  // To measure an SVG without a size, the page makes it part of a document.
  await page.evaluate(async (origin) => {
    // The XHTML namespace makes the link a real HTML element even inside an SVG. The second
    // drawing puts its root in that namespace as well, so it only looks like an SVG by its tag
    // name.
    const ofPages = 'xmlns="http://www.w3.org/1999/xhtml"';
    const inside = `<path d="M0 0h9v9z"/><link ${ofPages} rel="preconnect" href="${origin}"/>`;
    const svgs = [`<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`, `<svg ${ofPages}>${inside}</svg>`];
    for (const svg of svgs) {
      const file = { data: new TextEncoder().encode(svg), fileName: 'a.svg' };
      // Whether an import succeeds doesn't matter here, only whether it contacts the server.
      await window.glimbra?.materials.importBytes(file).catch(() => {});
    }
  }, `http://127.0.0.1:${port}`);
  foreignServer.close();
  expect(calls).toEqual([]);
  expect(results).toEqual({
    fetch: 'refused',
    image: 'refused',
    script: 'refused',
    inlineScript: 'refused',
    worker: 'refused',
    dataImage: 'loaded',
    engine: 'runs',
  });
});
