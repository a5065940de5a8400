import { ExternalLink, TriangleAlert } from 'lucide-react';
import { BROWSER_DOWNLOAD_PAGES } from '@/config/browser-downloads';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { detectBrowser, isOutdated } from './browser-version';

const look =
  'flex h-control-sm items-center gap-1.5 whitespace-nowrap rounded-full bg-warning-soft px-3 font-medium text-ui text-warning transition-opacity duration-(--duration-size) starting:opacity-0';

/** Shown only in browsers that are too old for the application. */
export function OutdatedBrowserBanner({ browser = detectBrowser() }) {
  const { message } = useLanguage().t.outdatedBrowser;
  if (!isOutdated(browser)) return null;
  const page = Object.entries(BROWSER_DOWNLOAD_PAGES).find(([name]) => name === browser.name)?.[1];
  const content = (
    <>
      <TriangleAlert className="size-3.5" />
      {message}
    </>
  );
  if (!page) return <div className={look}>{content}</div>;
  return (
    <a href={page} target="_blank" rel="noopener noreferrer" className={cn(look, 'desktop-titlebar-no-drag')}>
      {content}
      <ExternalLink className="size-3.5" />
    </a>
  );
}
