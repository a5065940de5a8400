// Starts the built application, and signs a user in to the stand-in service.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import type { Service } from '@/service';
import { type App, type AppOptions, eventually, startApp } from './app';

export interface SignedInApp {
  readonly app: App;
  readonly page: Page;
  /** A file with the last URL that was opened in the user's browser. */
  readonly openedUrlFile: string;
}

export async function startSignedIn(
  service: Service,
  email = 'pro@glimbra.example',
  options: AppOptions = {},
): Promise<SignedInApp> {
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'glimbra-app-'));
  const tools = mkdtempSync(join(folder, 'tools-'));
  const openedUrlFile = join(tools, 'opened');
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${openedUrlFile}'\n`, { mode: 0o755 });
  const env = {
    GLIMBRA_API_BASE_URL: service.origin,
    PATH: `${tools}${delimiter}${process.env.PATH}`,
    ...options.env,
  };
  const app = startApp({ ...options, folder, env });
  const page = await app.page();
  await page.evaluate(`glimbra.app.signInWithGlimbra({ initialMode: 'signin' })`);
  await eventually('somebody is signed in', async () => {
    service.signIn({ email }); // repeated, because it may first complete a sign-in that was only prepared
    return page.evaluate<boolean>(`glimbra.app.getStatus().then(({ auth }) => auth.mode === 'signed-in')`);
  });
  rmSync(openedUrlFile, { force: true }); // the URL of the sign-in
  return { app, page, openedUrlFile };
}
