import { Minus, Square, X } from 'lucide-react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { WindowControlAction } from '@/desktop/shared/channels';
import { useLabelTexts } from '@/i18n';
import { cn } from '@/lib/utils/cn';

const highlight = 'hover:bg-control-hover hover:text-fg active:bg-control-press';
const BUTTONS = [
  { action: 'minimize', label: 'minimizeWindow', icon: Minus, look: highlight },
  { action: 'toggle-maximize', label: 'maximizeWindow', icon: Square, look: highlight },
  { action: 'close', label: 'closeWindow', icon: X, look: 'hover:bg-[#c42b1c] hover:text-[#fff] active:bg-[#b3271a]' },
] as const;

async function control(action: WindowControlAction): Promise<void> {
  try {
    await getDesktopBridge()?.app.windowControl(action);
  } catch (error) {
    console.warn('[DesktopWindowControls] Window control failed:', error);
  }
}

/** The window's buttons, for Windows. Where the system draws its own, the style sheet hides them. */
export function DesktopWindowControls({ className }: { readonly className?: string }) {
  const texts = useLabelTexts();
  return (
    <div
      className={cn(
        'desktop-window-buttons desktop-titlebar-no-drag fixed top-0 right-0 z-(--z-window-buttons) flex h-16 bg-canvas/60 backdrop-blur-md',
        className,
      )}
    >
      {BUTTONS.map(({ action, label, icon: Icon, look }) => (
        <button
          key={action}
          type="button"
          aria-label={texts[label]}
          title={texts[label]}
          onClick={() => control(action)}
          className={cn(
            'flex h-full w-12 items-center justify-center text-fg-muted transition-colors focus-visible:-outline-offset-2',
            look,
          )}
        >
          <Icon className={action === 'toggle-maximize' ? 'size-3' : 'size-4'} />
        </button>
      ))}
    </div>
  );
}
