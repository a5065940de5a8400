import { type ReactNode, useEffect, useRef, useState } from 'react';

export interface AnnouncementProps {
  readonly children: ReactNode;
  /** Set for text that describes what is shown now, instead of something that has happened. */
  readonly isLasting?: boolean;
}

/** Long enough for screen readers to read out the text, even on a busy machine. */
const SHOWN_MS = 30_000;

/**
 * Text that only screen readers read out, whenever it changes. The explicit `aria-live` keeps menus and dialogs from
 * hiding it; otherwise, it would be read out again whenever one closes. For the same reason, it is removed once it has
 * been read out: the workspace around it may be hidden and shown again.
 */
export function Announcement({ children, isLasting = false }: AnnouncementProps) {
  const box = useRef<HTMLParagraphElement>(null);
  const [old, setOld] = useState<ReactNode>(null);
  if (old !== null && old !== children) setOld(null);
  useEffect(() => {
    if (isLasting || !children) return;
    const timer = setInterval(() => {
      if (!box.current?.checkVisibility()) return; // it will be read out when the workspace is shown
      setOld(children);
      clearInterval(timer);
    }, SHOWN_MS);
    return () => clearInterval(timer);
  }, [children, isLasting]);
  return (
    <p ref={box} role="status" aria-live="polite" className="sr-only">
      {old === null && children}
    </p>
  );
}
