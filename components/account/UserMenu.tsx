/*
 * Renders the account button and its dropdown from the given user, the credits store and the
 * invitation setting. Mounting it requests the balance, and the result reaches both the button and
 * the credits entry through the store. Actions are passed in by the parent, except support, which
 * opens the portal directly. Which entries appear depends on the callbacks given.
 */
import { CircleUserRound, Coins, Gift, LifeBuoy, LogOut, Settings, TriangleAlert, Wallet } from 'lucide-react';
import { useEffect } from 'react';
import { openSupportPortal } from '@/client/account/support-portal';
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  Ellipsis,
  Tooltip,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import { formatCreditUnits } from '@/lib/billing/credit-units';
import { useInvitationRequired } from '@/stores/auth-config';
import { useCreditsStore } from '@/stores/credits';
import type { PageUser } from '@/stores/session';

export interface UserMenuProps {
  readonly user: Pick<PageUser, 'name' | 'email' | 'emailVerified'>;
  readonly onSignOut: () => void;
  /** Entries without a callback are hidden. */
  readonly onOpenUserSettings?: () => void;
  readonly onOpenCreditsDialog?: () => void;
  readonly onOpenTopup?: () => void;
  /**
   * Having this callback isn't enough for the entry to appear: the auth configuration must also
   * require an invitation.
   */
  readonly onOpenInvitationDialog?: () => void;
}

/** The account menu in the header: the signed-in user, the credit balance, and the actions for both. */
export function UserMenu({
  user,
  onSignOut,
  onOpenUserSettings,
  onOpenCreditsDialog,
  onOpenTopup,
  onOpenInvitationDialog,
}: UserMenuProps) {
  const { t } = useLanguage();
  // A null balance means that no amount is known yet. The credits entry then shows the error text
  // or the loading text, but a known balance takes precedence over an error.
  const { balance, error: balanceError, fetchBalance } = useCreditsStore();
  const isInvitationRequired = useInvitationRequired();

  useEffect(() => {
    // Runs on mount rather than when the menu opens, because the closed button shows the balance
    // too.
    fetchBalance();
  }, [fetchBalance]);

  // The button shows the balance only above zero, while the credits entry also shows 0.00.
  // Optional entries can leave two separators next to each other, so the class
  // `[[role=separator]+&]:hidden` hides a separator that directly follows another one. Without any
  // optional callback, the line under the account header is therefore the single one before the
  // support entry.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" icon={<CircleUserRound />}>
          <Ellipsis className="hidden max-w-40 sm:block">
            {user.name || user.email.split('@')[0] || t.userMenu.user}
          </Ellipsis>
          {balance !== null && balance > 0 && (
            <span className="hidden items-center gap-1 text-fg tabular-nums md:flex">
              <Coins className="text-fg-muted" />
              {formatCreditUnits(balance)}
            </span>
          )}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-60">
        <AccountHeader user={user} />
        <DropdownMenuSeparator />
        {onOpenTopup && (
          <DropdownMenuItem icon={<Wallet />} onSelect={onOpenTopup}>
            {t.credits.dialog.topUpButton}
          </DropdownMenuItem>
        )}
        {onOpenCreditsDialog && (
          <DropdownMenuItem icon={<Coins />} onSelect={onOpenCreditsDialog} className="py-1.5">
            <span>
              {t.userMenu.menu.credits}
              <span className="block text-fg-faint text-meta tabular-nums">
                {balance !== null
                  ? `${formatCreditUnits(balance)} ${t.userMenu.available}`
                  : balanceError
                    ? t.credits.dialog.balanceUnavailable
                    : t.userMenu.loading}
              </span>
            </span>
          </DropdownMenuItem>
        )}
        {isInvitationRequired && onOpenInvitationDialog && (
          <DropdownMenuItem icon={<Gift />} onSelect={onOpenInvitationDialog}>
            {t.invitation.menu.title}
          </DropdownMenuItem>
        )}
        {onOpenUserSettings && (
          <>
            <DropdownMenuSeparator className="[[role=separator]+&]:hidden" />
            <DropdownMenuItem icon={<Settings />} onSelect={onOpenUserSettings}>
              {t.userMenu.menu.profileSettings}
            </DropdownMenuItem>
          </>
        )}
        <DropdownMenuSeparator className="[[role=separator]+&]:hidden" />
        <DropdownMenuItem icon={<LifeBuoy />} onSelect={() => openSupportPortal()}>
          {t.landing.footer.support}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem icon={<LogOut />} destructive onSelect={onSignOut}>
          {t.userMenu.menu.signOut}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Shows the full email below the name, so an empty name falls back to the translated word here and
 * not to a part of the email. The warning icon appears while the email is unverified and carries
 * the same text as its tooltip, as a label for screen readers.
 */
function AccountHeader({ user }: Pick<UserMenuProps, 'user'>) {
  const { userMenu } = useLanguage().t;
  return (
    <div className="flex items-center gap-2 px-2 py-1.5">
      <div className="min-w-0 flex-1">
        <Ellipsis className="font-semibold text-fg">{user.name || userMenu.user}</Ellipsis>
        <Ellipsis className="text-fg-muted text-meta">{user.email}</Ellipsis>
      </div>
      {!user.emailVerified && (
        <Tooltip content={userMenu.emailUnverified}>
          <TriangleAlert aria-label={userMenu.emailUnverified} className="size-4 shrink-0 text-warning" />
        </Tooltip>
      )}
    </div>
  );
}
