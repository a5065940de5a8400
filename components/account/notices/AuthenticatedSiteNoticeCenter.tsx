import { useSessionUserId } from '@/stores/session';
import { SiteNoticeStack } from './SiteNoticeStack';
import type { SiteNotice } from './site-notice';

export interface AuthenticatedSiteNoticeCenterProps {
  /** The notices are for this user only. */
  readonly ownerId?: string;
  readonly notices?: readonly SiteNotice[];
  readonly includeCurrentLegalNotice?: boolean;
}

const NONE: readonly SiteNotice[] = [];

/** Shows the signed-in user what they have not seen yet. */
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
