export { isAgentModeEnabled } from './agent-mode';
export { formatCreditUnits } from './credit-units';
export { DesktopLoginPanel, type DesktopLoginPanelProps } from './DesktopLoginPanel';
export { desktopStatusToSession } from './desktop-session';
export {
  AuthenticatedSiteNoticeCenter,
  CreditsSuccessDialogMount,
  ShellStoreLoader,
  SubscriptionLoader,
} from './loaders';
export { SignOutConfirmDialog } from './on-demand';
export { showSignedInToast, showSignInFailure } from './sign-in-toasts';
export { dispatchUserSignOut, onUserSignOut } from './sign-out-event';
export { openSupportPortal } from './support-portal';
export { UserMenu, type UserMenuProps } from './UserMenu';
export { removeUrlSearchParam, URL_PARAM_KEYS } from './url-params';
export { useSubscription } from './use-subscription';
