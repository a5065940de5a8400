import { DropdownMenu as Toolkit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import { layers } from './layers';
import { menuPanel } from './look';
import { createMenuItems, type MenuLevel } from './menu-items';

const family = createMenuItems(Toolkit, layers.menu);

export const DropdownMenu = Toolkit.Root;
export const DropdownMenuTrigger = Toolkit.Trigger;
export const DropdownMenuItem = family.Item;
export const DropdownMenuRadioGroup = Toolkit.RadioGroup;
export const DropdownMenuRadioItem = family.RadioItem;
export const DropdownMenuLabel = family.Label;
export const DropdownMenuSeparator = family.Separator;

export function DropdownMenuContent({
  sideOffset = 4,
  zIndex = layers.menu,
  className,
  style,
  ...props
}: ComponentProps<typeof Toolkit.Content> & MenuLevel) {
  return (
    <Toolkit.Portal>
      <Toolkit.Content
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(menuPanel, 'max-h-(--radix-dropdown-menu-content-available-height)', className)}
        style={{ ...style, zIndex }}
        {...props}
      />
    </Toolkit.Portal>
  );
}
