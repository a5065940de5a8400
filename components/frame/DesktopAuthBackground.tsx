import type { ReactNode } from 'react';
import type { DesktopPlatform } from '@/desktop/shared/status';
import { cn } from '@/lib/utils/cn';
import { DesktopMistBackground } from './DesktopMistBackground';
import { DesktopWindowControls } from './DesktopWindowControls';

export interface DesktopAuthBackgroundProps {
  readonly children: ReactNode;
  readonly className?: string;
  /** Windows gets window buttons. */
  readonly desktopPlatform?: DesktopPlatform;
  /** For pages that have their main region elsewhere. */
  readonly asChild?: boolean;
  /** Covers whatever else the page shows. */
  readonly fullViewport?: boolean;
  readonly mistFadeIn?: boolean;
  readonly showMist?: boolean;
}

/** The brand screen that stands around start-up and sign-in. */
export function DesktopAuthBackground({
  children,
  className,
  desktopPlatform,
  asChild = false,
  fullViewport = false,
  mistFadeIn = false,
  showMist = true,
}: DesktopAuthBackgroundProps) {
  const Root = asChild ? 'div' : 'main';
  return (
    <Root
      className={cn(
        'h-dvh w-full overflow-hidden bg-[#000] text-fg',
        fullViewport ? 'fixed inset-0 select-none rounded-none' : 'glimbra-desktop-window relative',
        className,
      )}
    >
      <div aria-hidden="true" className="desktop-drag-strip desktop-titlebar-drag absolute inset-x-0 top-0 z-30 h-10" />
      {desktopPlatform === 'win32' && <DesktopWindowControls />}
      {showMist && (
        <div className={cn('absolute inset-0', mistFadeIn && 'animate-mist-in')}>
          <DesktopMistBackground />
        </div>
      )}
      <div className="relative z-10 flex size-full items-center justify-center p-4">{children}</div>
    </Root>
  );
}
