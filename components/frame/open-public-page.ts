import { getDesktopBridge, getDesktopPublicUrl } from '@/desktop/bridge/client.page';

/** Opens a page of the web site in the user's browser. */
export async function openPublicPage(path: string): Promise<void> {
  try {
    await getDesktopBridge()?.app.openExternal(getDesktopPublicUrl(path));
  } catch (error) {
    console.warn(`[Desktop] Failed to open ${path} on the website:`, error);
  }
}
