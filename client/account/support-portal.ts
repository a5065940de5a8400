import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { getSessionUserId } from '@/stores/session';
import { toast } from '@/stores/toast';

/** The desktop application opens the portal in the browser, with the user signed in there. */
export async function openSupportPortal(): Promise<void> {
  const bridge = getDesktopBridge();
  if (!bridge) {
    location.assign('/support');
    return;
  }
  const userId = getSessionUserId();
  try {
    await bridge.app.openSupport(toUserNamespace(userId));
  } catch {
    toast({
      title: 'Glimbra Support',
      description: 'Please verify your account email. If support is unavailable, try again later.',
      variant: 'destructive',
    });
  }
}
