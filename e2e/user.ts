// What a user does first, in the built application.
import type { Page } from 'playwright-core';

/** From the first page of the first start to the empty editor. */
export async function enterAsNewcomer(page: Page): Promise<void> {
  for (const name of ['Continue as Guest', 'Explore Features', 'Continue', 'Continue', 'Create your icon now']) {
    await page.getByRole('button', { name }).click();
  }
}

/** Run in a page, it keeps newcomers from being greeted and led around. */
export const SKIP_WELCOME = `
  localStorage.setItem('glimbra-popup-states', '{"schemaVersion":1,"popups":{"welcome":{"seenVersion":1}}}');
  localStorage.setItem('glimbra-tutorial-state', '{"completedVersion":1}');
`;

/** The same for somebody whom nobody has to greet any more. */
export async function enterAsGuest(page: Page): Promise<void> {
  await page.evaluate(SKIP_WELCOME);
  await page.getByRole('button', { name: 'Continue as Guest' }).click();
  await page.getByText('No Preview Available').waitFor();
}

/** As from a file manager: the engine itself hears of the file. */
export const dropFile = (page: Page, path: string): Promise<void> => dropFiles(page, [path]);

export async function dropFiles(page: Page, files: readonly string[]): Promise<void> {
  const input = await page.context().newCDPSession(page);
  const data = { items: [], files: [...files], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await input.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  }
  await input.detach();
}
