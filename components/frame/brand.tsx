import { Spinner } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import { DesktopAuthBackground } from './DesktopAuthBackground';
import { DesktopLogo } from './DesktopLogo';

export interface DesktopBrandHeaderProps {
  readonly title: string;
  readonly subtitle?: string;
  readonly className?: string;
}

export function DesktopBrandHeader({ title, subtitle, className }: DesktopBrandHeaderProps) {
  return (
    <div className={cn('flex flex-col items-center text-center', className)}>
      <DesktopLogo />
      <h1 className="mt-6 font-semibold text-display text-fg">{title}</h1>
      {subtitle && <p className="mt-1 text-body text-fg-muted">{subtitle}</p>}
    </div>
  );
}

/** The page's static startup screen shows the same, so keep the two in sync. */
export function DesktopLoadingContent() {
  return (
    <div className="flex flex-col items-center gap-8">
      <DesktopLogo className="size-24" />
      <Spinner className="text-fg-muted" />
    </div>
  );
}

export function DesktopLoadingScreen() {
  return (
    <DesktopAuthBackground fullViewport mistFadeIn>
      <DesktopLoadingContent />
    </DesktopAuthBackground>
  );
}
