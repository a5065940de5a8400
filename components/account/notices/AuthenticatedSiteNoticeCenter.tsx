import { useSessionUserId } from '@/stores/session';
import { SiteNoticeStack } from './SiteNoticeStack';
import type { SiteNotice } from './site-notice';

export interface AuthenticatedSiteNoticeCenterProps {
  /** When given, only this user sees the notices. */
  readonly ownerId?: string;
  readonly notices?: readonly SiteNotice[];
  readonly includeCurrentLegalNotice?: boolean;
}

const NONE: readonly SiteNotice[] = [];

/** Shows the notices that the signed-in user hasn't dismissed yet. */
export function AuthenticatedSiteNoticeCenter({
  ownerId,
  notices = NONE,
  includeCurrentLegalNotice = false,
}: AuthenticatedSiteNoticeCenterProps) {
  const userId = useSessionUserId();
  if (!userId || (ownerId && ownerId !== userId)) return null;
  return (
    <SiteNoticeStack
      key={userId}
      notices={notices}
      includeCurrentLegalNotice={includeCurrentLegalNotice}
      storageKey={`glimbra-site-notices:${userId}`}
    />
  );
}
