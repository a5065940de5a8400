import { useEffect } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { handleRenderRequest } from './handle-render-request';

/** A hidden page that renders icons for the host. */
export function DesktopExportWorkerPage() {
  useEffect(() => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    const unsubscribe = bridge.exports.onRenderRequest(({ request }) => handleRenderRequest(request));
    bridge.exports.markReady();
    return unsubscribe;
  }, []);
  return <p className="grid min-h-screen place-items-center">Glimbra export worker</p>;
}
