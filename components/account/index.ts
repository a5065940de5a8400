export { isAgentModeEnabled } from './agent-mode';
export { formatCreditUnits } from './credit-units';
export { desktopStatusToSession } from './desktop-session';
export { CreditsSuccessDialogMount, ShellStoreLoader, SubscriptionLoader } from './loaders';
export { dispatchUserSignOut, onUserSignOut } from './sign-out-event';
export { openSupportPortal } from './support-portal';
export { UserMenu, type UserMenuProps } from './UserMenu';
export { removeUrlSearchParam, URL_PARAM_KEYS } from './url-params';
export { useSubscription } from './use-subscription';
