import { HoverCard as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { FloatLevel, inPanel, useFloatLevel } from './float-level';
import { floatPanel } from './look';

/** `openDelay` and `closeDelay` in milliseconds. */
export const HoverCard = Toolkit.Root;
export const HoverCardTrigger = Toolkit.Trigger;

export interface HoverCardContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** Stacking level; the default is higher inside dialogs. */
  zIndex?: number;
}

export function HoverCardContent({
  sideOffset = 6,
  zIndex,
  className,
  style,
  children,
  ...props
}: HoverCardContentProps) {
  const ownLevel = useFloatLevel('panel');
  const level = zIndex ?? ownLevel;
  return (
    <Toolkit.Portal>
      <Toolkit.Content
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(floatPanel, 'max-w-80', className)}
        style={{ ...style, zIndex: level }}
        {...props}
      >
        <FloatLevel value={inPanel(level)}>{children}</FloatLevel>
      </Toolkit.Content>
    </Toolkit.Portal>
  );
}
