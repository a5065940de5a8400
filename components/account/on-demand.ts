/** Components whose code is loaded when they are first shown. */
import { dialogOnDemand } from '@/components/ui';

export const SignOutConfirmDialog = dialogOnDemand(
  async () => (await import('./SignOutConfirmDialog')).SignOutConfirmDialog,
);

export const InvitationDialog = dialogOnDemand(
  async () => (await import('./invitation/InvitationDialog')).InvitationDialog,
);

export const UserSettingsDialog = dialogOnDemand(
  async () => (await import('./settings/UserSettingsDialog')).UserSettingsDialog,
);

export const CreditsDialog = dialogOnDemand(async () => (await import('./credits/CreditsDialog')).CreditsDialog);

export const CreditTopUpDialog = dialogOnDemand(
  async () => (await import('./credits/CreditTopUpDialog')).CreditTopUpDialog,
);

export const CreditsSuccessDialog = dialogOnDemand(
  async () => (await import('./credits/CreditsSuccessDialog')).CreditsSuccessDialog,
);

export const AuthDialog = dialogOnDemand(async () => (await import('./web-sign-in/AuthDialog')).AuthDialog);

export const AuthenticatedSiteNoticeCenter = dialogOnDemand(
  async () => (await import('./notices/AuthenticatedSiteNoticeCenter')).AuthenticatedSiteNoticeCenter,
);
