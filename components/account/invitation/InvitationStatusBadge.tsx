/*
 * Turns a code's status into badges: a single-use code gets its translated status, and a reusable
 * one gets a fixed label plus a use counter.
 */
import type { InvitationCodeRecord } from '@/client/account/invitation-codes';
import { Badge, type BadgeProps } from '@/components/ui';
import { useLanguage } from '@/i18n';

const USED = { className: 'bg-primary-soft text-primary' };
const SINGLE_USE_LOOKS: Readonly<Record<string, BadgeProps | undefined>> = {
  active: { variant: 'success' },
  used: USED,
  expired: { variant: 'chip' },
  revoked: { variant: 'chip' },
};

/** Shows the status of a code, and for a reusable one also the number of uses. */
export function InvitationStatusBadge({ code }: { readonly code: InvitationCodeRecord }) {
  const texts = useLanguage().t.invitation.codes;
  const { status, isReusable, usesCount, maxUses } = code;
  const look = SINGLE_USE_LOOKS[status];
  if (!isReusable) {
    const names: Readonly<Record<string, string | undefined>> = texts.status;
    // A status without a look or a translation is shown as it came, in an outline.
    return <Badge {...(look ?? { variant: 'outline' })}>{names[status] ?? status}</Badge>;
  }
  // An unlisted status looks active here. With 3 uses, the counter reads 3/∞ without a limit and
  // 3/10 with a limit of 10.
  const reusableLook = look ?? { variant: 'success' };
  return (
    <>
      <Badge {...reusableLook}>{texts.reusable}</Badge>
      <Badge {...reusableLook}>{`${usesCount}/${maxUses ?? '∞'}`}</Badge>
    </>
  );
}
