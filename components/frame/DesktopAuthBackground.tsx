import type { ReactNode } from 'react';
import type { DesktopPlatform } from '@/desktop/shared/status';
import { cn } from '@/lib/utils/cn';
import { DesktopMistBackground } from './DesktopMistBackground';
import { DesktopWindowControls } from './DesktopWindowControls';

export interface DesktopAuthBackgroundProps {
  readonly children: ReactNode;
  readonly className?: string;
  /** On `win32`, the background includes the window's buttons. */
  readonly desktopPlatform?: DesktopPlatform;
  /** Set on pages that already have a `main` element. */
  readonly asChild?: boolean;
  /** Set to cover the rest of the page. */
  readonly fullViewport?: boolean;
  readonly mistFadeIn?: boolean;
  readonly showMist?: boolean;
}

/** The branded background of the start-up and sign-in screens. */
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
