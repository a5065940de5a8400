/*
 * Renders a caption with an optional icon and badge. The id sits on the text alone, so an element
 * labelled by it is not named after the badge.
 */
import type { ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';

export interface FieldCaptionProps {
  readonly icon?: ReactNode;
  readonly id?: string;
  readonly children: ReactNode;
  /** Shown beside the text, such as a count. */
  readonly badge?: ReactNode;
  readonly className?: string;
}

export const FieldCaption = ({ icon, id, children, badge, className }: FieldCaptionProps) => (
  <div className={cn('mb-1.5 flex items-center gap-2 text-fg-muted text-ui [&_svg]:size-3.5', className)}>
    {icon}
    <span id={id}>{children}</span>
    {badge}
  </div>
);
