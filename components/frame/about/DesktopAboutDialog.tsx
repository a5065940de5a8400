import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, Dialog, DialogClose, DialogContent, DialogTitle } from '@/components/ui';
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import type { DesktopStatus } from '@/desktop/shared/status';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { DesktopLogo } from '../DesktopLogo';
import { DesktopMistBackground } from '../DesktopMistBackground';
import { openPublicPage } from '../open-public-page';
import { DesktopUpdatesPanel } from '../updates/DesktopUpdatesPanel';

export interface DesktopAboutDialogProps {
  readonly status: DesktopStatus | null;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

const ABOUT_FOOTER_LINKS = [
  { labelKey: 'privacy', path: '/privacy-policy' },
  { labelKey: 'terms', path: '/terms-of-service' },
  { labelKey: 'faq', path: '/#faq' },
] as const;

/** The application's name, version and updates. The application menu opens it. */
export function DesktopAboutDialog(props: DesktopAboutDialogProps) {
  return isDesktopRuntime() ? <AboutDialog {...props} /> : null;
}

function AboutDialog({ status, open, onOpenChange }: DesktopAboutDialogProps) {
  const { about } = useLanguage().t.userSettings;
  useOpenRequests(onOpenChange);
  useEffect(() => {
    if (open) void checkForUpdates();
  }, [open]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        hideCloseButton
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => event.preventDefault()}
        overlayClassName="bg-[#000]/70 backdrop-blur-xl"
        className="flex max-h-[90dvh] w-[calc(100%-32px)] max-w-130 flex-col gap-0 overflow-hidden bg-[#000] p-0 sm:p-0"
      >
        <div className="absolute inset-0 -z-1">
          <DesktopMistBackground />
        </div>
        <DialogClose
          aria-label={about.close}
          className="absolute top-4 right-4 z-10 flex size-8 items-center justify-center rounded-full bg-control text-fg-muted transition-colors hover:bg-control-hover hover:text-fg"
        >
          <X className="size-4" />
        </DialogClose>
        <div className="flex min-h-0 flex-col items-center overflow-y-auto px-8 pt-12 pb-6 text-center">
          <DesktopLogo className="shrink-0" />
          <Name />
          <p className="select-text text-fg-muted text-ui tabular-nums">{describeVersion(status)}</p>
          <DesktopUpdatesPanel className="mt-8 w-full" />
        </div>
        <footer className="flex flex-wrap justify-center gap-x-2 border-line border-t px-8 py-3">
          {ABOUT_FOOTER_LINKS.map(({ labelKey, path }) => (
            <Button key={labelKey} variant="ghost" size="sm" onClick={() => openPublicPage(path)}>
              {about.footer[labelKey]}
            </Button>
          ))}
        </footer>
      </DialogContent>
    </Dialog>
  );
}

/** Appears once its font has loaded, which is only requested here. */
function Name() {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    const show = () => setIsReady(true);
    document.fonts.load('700 48px "Caveat Variable"', 'Glimbra').then(show, show);
  }, []);
  return (
    <DialogTitle
      className={cn('mt-4 font-[700] font-caveat text-[48px] leading-14 transition-opacity', !isReady && 'opacity-0')}
    >
      Glimbra
    </DialogTitle>
  );
}

function describeVersion(status: DesktopStatus | null): string {
  const version = `v${status?.appVersion ?? '0.0.0'}`;
  return status?.appBuildNumber ? `${version} (build ${status.appBuildNumber})` : version;
}

/** Opens the dialog from the menu. The host keeps a request that is made while the page is still loading. */
function useOpenRequests(onOpenChange: (open: boolean) => void): void {
  useEffect(() => {
    const app = getDesktopBridge()?.app;
    if (!app) return;
    const takeRequest = () =>
      app.consumePendingAboutOpenRequest().catch((error) => {
        console.warn('[DesktopAboutDialog] Failed to read the open request:', error);
        return false;
      });
    // The host returns the request only once, so it counts even if this effect has run again in the meantime.
    void takeRequest().then((isRequested) => {
      if (isRequested) onOpenChange(true);
    });
    return app.onOpenAboutRequested(() => {
      onOpenChange(true);
      void takeRequest(); // or the next page would open the dialog again
    });
  }, [onOpenChange]);
}

async function checkForUpdates(): Promise<void> {
  try {
    const updates = getDesktopBridge()?.updates;
    if ((await updates?.getStatus())?.canCheck) await updates?.check();
  } catch (error) {
    console.warn('[DesktopAboutDialog] Failed to check for updates:', error);
  }
}
