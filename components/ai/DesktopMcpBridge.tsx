import type { PlatformPreset } from '@/lib/generator/presets';

export interface DesktopMcpBridgeProps {
  readonly presets: readonly PlatformPreset[];
  /** Off where no editor is shown. */
  readonly syncEditorState?: boolean;
}

/** Will answer what agents ask of this page, and tell the host what the editor holds. There are no such tools yet. */
export function DesktopMcpBridge(_props: DesktopMcpBridgeProps) {
  return null;
}
