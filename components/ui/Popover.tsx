import { Popover as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { useFloatLevel } from './in-dialog';
import { floatPanel } from './look';

export const Popover = Toolkit.Root;
export const PopoverTrigger = Toolkit.Trigger;
export const PopoverAnchor = Toolkit.Anchor;
export const PopoverClose = Toolkit.Close;

export interface PopoverContentProps extends ComponentProps<typeof Toolkit.Content> {
  /** Stacking level; inside dialogs it rises by itself. */
  zIndex?: number;
}

export function PopoverContent({ sideOffset = 6, zIndex, className, style, ...props }: PopoverContentProps) {
  const level = useFloatLevel();
  return (
    <Toolkit.Portal>
      <Toolkit.Content
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(floatPanel, className)}
        style={{ ...style, zIndex: zIndex ?? level }}
        {...props}
      />
    </Toolkit.Portal>
  );
}
