import { HoverCard as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { useFloatLevel } from './in-dialog';
import { floatPanel } from './look';

/** `openDelay` and `closeDelay` in milliseconds. */
export const HoverCard = Toolkit.Root;
export const HoverCardTrigger = Toolkit.Trigger;

export interface HoverCardContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** Stacking level; inside dialogs it rises by itself. */
  zIndex?: number;
}

export function HoverCardContent({ sideOffset = 6, zIndex, className, style, ...props }: HoverCardContentProps) {
  const level = useFloatLevel();
  return (
    <Toolkit.Portal>
      <Toolkit.Content
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(floatPanel, 'max-w-80', className)}
        style={{ ...style, zIndex: zIndex ?? level }}
        {...props}
      />
    </Toolkit.Portal>
  );
}
