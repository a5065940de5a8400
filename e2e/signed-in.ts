// The built application with somebody signed in at the stand-in service, past the first steps.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import type { Service } from '@/service';
import { type App, type AppOptions, eventually, startApp } from './app';

export interface SignedInApp {
  readonly app: App;
  readonly page: Page;
  /** A file with the address to which the user's browser was sent last. */
  readonly openedAddress: string;
}

export async function startSignedIn(
  service: Service,
  email = 'pro@glimbra.example',
  options: AppOptions = {},
): Promise<SignedInApp> {
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'glimbra-app-'));
  const tools = mkdtempSync(join(folder, 'tools-'));
  const openedAddress = join(tools, 'opened');
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${openedAddress}'\n`, { mode: 0o755 });
  const env = {
    GLIMBRA_API_BASE_URL: service.origin,
    PATH: `${tools}${delimiter}${process.env.PATH}`,
    ...options.env,
  };
  const app = startApp({ ...options, folder, env });
  const page = await app.page();
  await page.evaluate(`glimbra.app.signInWithGlimbra({ initialMode: 'signin' })`);
  await eventually('somebody is signed in', async () => {
    service.signIn({ email }); // the newest sign-in may be one that is only prepared
    return page.evaluate<boolean>(`glimbra.app.getStatus().then(({ auth }) => auth.mode === 'signed-in')`);
  });
  rmSync(openedAddress, { force: true }); // the sign-in's own
  return { app, page, openedAddress };
}
