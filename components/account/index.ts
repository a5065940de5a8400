export { desktopStatusToSession } from '@/client/account/desktop-session';
export { dispatchUserSignOut, onUserSignOut } from '@/client/account/sign-out-event';
export { openSupportPortal } from '@/client/account/support-portal';
export { removeUrlSearchParam, URL_PARAM_KEYS } from '@/client/account/url-params';
export { formatCreditUnits } from '@/lib/billing/credit-units';
export { isAgentModeEnabled } from './agent-mode';
export { DesktopLoginPanel, type DesktopLoginPanelProps } from './DesktopLoginPanel';
export {
  CreditsSuccessDialogMount,
  ShellStoreLoader,
  SubscriptionLoader,
} from './loaders';
export {
  AuthDialog,
  AuthenticatedSiteNoticeCenter,
  CreditsDialog,
  CreditTopUpDialog,
  InvitationDialog,
  SignOutConfirmDialog,
  UserSettingsDialog,
} from './on-demand';
export { SupportLink } from './SupportLink';
export type { UserSettingsDialogProps } from './settings/UserSettingsDialog';
export { UserMenu, type UserMenuProps } from './UserMenu';
export { useSignOutHere } from './use-sign-out-here';
export { useSubscription } from './use-subscription';
