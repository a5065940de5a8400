import { useEffect, useState } from 'react';
import { dialogOnDemand } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import type { PlatformPreset } from '@/lib/generator/presets';
import { findModelContext } from './web/model-context';

/** Loaded when first shown, so never by the editor of the desktop application. */
export const WebMcpBridge = dialogOnDemand(async () => (await import('./WebMcpBridge')).WebMcpBridge);

const IDLE_TIMEOUT_MS = 2500;
/** For browsers without `requestIdleCallback`. */
const DELAY_MS = 1200;

/** Offers the editor's tools to agents in the browser. In the desktop application, agents call the host instead. */
export function EditorWebMcp({ presets }: { readonly presets: readonly PlatformPreset[] }) {
  const [isWanted, setIsWanted] = useState(false);
  useEffect(() => {
    if (isDesktopRuntime() || !findModelContext()) return;
    const begin = () => setIsWanted(true);
    if ('requestIdleCallback' in window) {
      const callback = requestIdleCallback(begin, { timeout: IDLE_TIMEOUT_MS });
      return () => cancelIdleCallback(callback);
    }
    const timer = setTimeout(begin, DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return isWanted && <WebMcpBridge presets={presets} />;
}
