import type { ReactNode } from 'react';

/**
 * Text that only screen readers read out, whenever it changes. The explicit `aria-live` keeps menus and dialogs from
 * hiding it; otherwise, it would be read out again whenever one closes.
 */
export function Announcement({ children }: { readonly children: ReactNode }) {
  return (
    <p role="status" aria-live="polite" className="sr-only">
      {children}
    </p>
  );
}
