/** Notices for signed-in users, from the service or part of this build. */
import type { LanguageCode, UiDictionary } from '@/i18n';

export interface SiteNotice {
  readonly id: string;
  /** Stays the same from version to version. */
  readonly noticeKey: string;
  /** Only notices of the kind "tos-update" are shown. */
  readonly kind: string;
  /** For "tos-update", a date such as "2026-11-28", which is compared as text. */
  readonly version: string;
  readonly placement: string;
  /** The page with further information. */
  readonly href: string;
  readonly effectiveAt: string;
  readonly expiresAt?: string | null;
  /** When absent, the notice stays until it is dismissed. */
  readonly autoDismissMs?: number | null;
  /** With `localOnly`, views of the notice aren't reported to the service. */
  readonly payload?: Readonly<Record<string, unknown>> | null;
}

export type SiteNoticeCopy = UiDictionary['siteNotices']['tosUpdate'];

export const CURRENT_LEGAL_NOTICE_VERSION = '2026-11-28';

export const CURRENT_LEGAL_NOTICE: SiteNotice = {
  id: 'legal-update-2026-11-28',
  noticeKey: 'tos-update',
  kind: 'tos-update',
  version: CURRENT_LEGAL_NOTICE_VERSION,
  placement: 'editor',
  href: '/terms-of-service',
  effectiveAt: '2026-11-28T00:00:00.000Z',
  expiresAt: null,
  autoDismissMs: null,
  payload: { localOnly: true },
};

/** This build's own notice replaces all older ones about the terms. */
export const dropOutdatedNotices = (notices: readonly SiteNotice[]): readonly SiteNotice[] =>
  notices.filter(({ kind, version }) => kind !== 'tos-update' || version > CURRENT_LEGAL_NOTICE_VERSION);

const LOCALES: Readonly<Record<LanguageCode, string>> = { en: 'en-US', zh: 'zh-CN', ja: 'ja-JP', ko: 'ko-KR' };

export function formatSiteNoticeDate(language: string, date: string): string {
  const locale = Object.entries(LOCALES).find(([code]) => code === language)?.[1] ?? LOCALES.en;
  return new Intl.DateTimeFormat(locale, {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    timeZone: 'UTC',
  }).format(new Date(date));
}
