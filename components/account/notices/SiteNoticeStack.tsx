import { useMemo } from 'react';
import { getDesktopPublicUrl, isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { localizePath } from '@/i18n/localize-path';
import { SiteNoticeCard } from './SiteNoticeCard';
import { CURRENT_LEGAL_NOTICE, dropOutdatedNotices, type SiteNotice } from './site-notice';
import { useSiteNotices } from './use-site-notices';

export interface SiteNoticeStackProps {
  readonly notices: readonly SiteNotice[];
  readonly includeCurrentLegalNotice: boolean;
  /** The `localStorage` key for the notices that the user has seen. */
  readonly storageKey: string;
}

export function SiteNoticeStack({ notices, includeCurrentLegalNotice, storageKey }: SiteNoticeStackProps) {
  const { language, t } = useLanguage();
  const list = useMemo(() => {
    const current = dropOutdatedNotices(notices);
    if (!includeCurrentLegalNotice) return current;
    const path = localizePath(CURRENT_LEGAL_NOTICE.href, language);
    return [...current, { ...CURRENT_LEGAL_NOTICE, href: isDesktopRuntime() ? getDesktopPublicUrl(path) : path }];
  }, [notices, includeCurrentLegalNotice, language]);
  const { visible, dismiss } = useSiteNotices(list, storageKey);
  if (visible.length === 0) return null;
  return (
    // Beside the column with the export button, away from "Generate". Hidden while a required update is announced.
    <div className="in-[:root:has([data-required-update])]:invisible notice-corner pointer-events-none fixed inset-x-4 z-(--z-drawer) flex flex-col gap-2 sm:left-auto sm:w-82 lg:right-[calc(var(--spacing-sidebar)+16px)]">
      {visible
        .filter(({ kind }) => kind === 'tos-update')
        .map((notice) => (
          <SiteNoticeCard
            key={notice.id}
            notice={notice}
            copy={t.siteNotices.tosUpdate}
            language={language}
            onDismiss={() => dismiss(notice)}
          />
        ))}
    </div>
  );
}
