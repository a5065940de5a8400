import { Popover as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { FloatLevel, inPanel, useFloatLevel } from './float-level';
import { floatPanel } from './look';

export const Popover = Toolkit.Root;
export const PopoverTrigger = Toolkit.Trigger;

export interface PopoverContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** Stacking level; the default is higher inside dialogs. */
  zIndex?: number;
}

export function PopoverContent({ sideOffset = 6, zIndex, className, style, children, ...props }: PopoverContentProps) {
  const ownLevel = useFloatLevel('panel');
  const level = zIndex ?? ownLevel;
  return (
    <Toolkit.Portal>
      <Toolkit.Content
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(floatPanel, className)}
        style={{ ...style, zIndex: level }}
        {...props}
      >
        <FloatLevel value={inPanel(level)}>{children}</FloatLevel>
      </Toolkit.Content>
    </Toolkit.Portal>
  );
}
