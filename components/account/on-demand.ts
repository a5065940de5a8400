/** What is loaded when it is first shown. */
import { onDemand } from '@/components/ui';

export const SignOutConfirmDialog = onDemand(async () => (await import('./SignOutConfirmDialog')).SignOutConfirmDialog);

export const InvitationDialog = onDemand(async () => (await import('./invitation/InvitationDialog')).InvitationDialog);

export const UserSettingsDialog = onDemand(
  async () => (await import('./settings/UserSettingsDialog')).UserSettingsDialog,
);

export const CreditsDialog = onDemand(async () => (await import('./credits/CreditsDialog')).CreditsDialog);

export const CreditTopUpDialog = onDemand(async () => (await import('./credits/CreditTopUpDialog')).CreditTopUpDialog);

export const CreditsSuccessDialog = onDemand(
  async () => (await import('./credits/CreditsSuccessDialog')).CreditsSuccessDialog,
);

export const AuthDialog = onDemand(async () => (await import('./web-sign-in/AuthDialog')).AuthDialog);

export const AuthenticatedSiteNoticeCenter = onDemand(
  async () => (await import('./notices/AuthenticatedSiteNoticeCenter')).AuthenticatedSiteNoticeCenter,
);
