import type { ComponentProps, MouseEvent } from 'react';
import { openSupportPortal } from '@/client/account/support-portal';
import { getDesktopBridge } from '@/desktop/bridge/client.page';

/** The link to user support in running text. The desktop application opens the portal in the browser. */
export function SupportLink({ onClick, children, ...props }: Omit<ComponentProps<'a'>, 'href'>) {
  const open = (event: MouseEvent<HTMLAnchorElement>) => {
    onClick?.(event);
    if (event.defaultPrevented || !getDesktopBridge()) return;
    event.preventDefault();
    void openSupportPortal();
  };
  return (
    <a {...props} href="/support" onClick={open}>
      {children}
    </a>
  );
}
