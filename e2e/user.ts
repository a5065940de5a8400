// A user's first steps in the built application.
import type { Page } from 'playwright-core';

/** Clicks through the welcome steps of a first start, up to the empty editor. */
export async function enterAsNewcomer(page: Page): Promise<void> {
  for (const name of ['Continue as Guest', 'Explore Features', 'Continue', 'Continue', 'Create your icon now']) {
    await page.getByRole('button', { name }).click();
  }
}

/** A script that makes a page skip the welcome dialog and the tutorial. */
export const SKIP_WELCOME = `
  localStorage.setItem('glimbra-popup-states', '{"schemaVersion":1,"popups":{"welcome":{"seenVersion":1}}}');
  localStorage.setItem('glimbra-tutorial-state', '{"completedVersion":1}');
`;

/** Enters the empty editor without the welcome dialog and the tutorial. */
export async function enterAsGuest(page: Page): Promise<void> {
  await page.evaluate(SKIP_WELCOME);
  await page.getByRole('button', { name: 'Continue as Guest' }).click();
  await page.getByText('No Preview Available').waitFor();
}

/** Drops a file through the engine, as from a file manager. */
export const dropFile = (page: Page, path: string): Promise<void> => dropFiles(page, [path]);

export async function dropFiles(page: Page, files: readonly string[]): Promise<void> {
  const input = await page.context().newCDPSession(page);
  const data = { items: [], files: [...files], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await input.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  }
  await input.detach();
}
