import { Check, ChevronRight } from 'lucide-react';
import type { DropdownMenu } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { menuPanel, menuRow } from './look';

export interface MenuLevel {
  /** Stacking level. Use `layers.menuOverDialog` inside dialogs and over the preview. */
  zIndex?: number;
}

export interface MenuItemLook {
  icon?: ReactNode;
  /** Indents the text to line up with rows that carry an indicator or icon. */
  inset?: boolean;
  /** For the last entry, after a separator. */
  destructive?: boolean;
}

const destructiveRow = 'text-destructive data-highlighted:bg-destructive-soft [&_svg]:text-destructive';
const indent = 'pl-8';

type Toolkit = Pick<
  typeof DropdownMenu,
  'Portal' | 'Item' | 'RadioItem' | 'ItemIndicator' | 'Label' | 'Separator' | 'SubTrigger' | 'SubContent'
>;

/** The rows of a menu. Dropdown and context menus are separate families of the toolkit, but look and act the same. */
export function createMenuItems(Menu: Toolkit, level: number) {
  function Item({
    icon,
    inset,
    destructive,
    className,
    children,
    ...props
  }: ComponentProps<typeof Menu.Item> & MenuItemLook) {
    return (
      <Menu.Item className={cn(menuRow, inset && indent, destructive && destructiveRow, className)} {...props}>
        {icon}
        {children}
      </Menu.Item>
    );
  }

  function RadioItem({ className, children, ...props }: ComponentProps<typeof Menu.RadioItem>) {
    return (
      <Menu.RadioItem className={cn(menuRow, indent, className)} {...props}>
        <Menu.ItemIndicator className="absolute left-2">
          <Check className="text-primary!" />
        </Menu.ItemIndicator>
        {children}
      </Menu.RadioItem>
    );
  }

  function Label({ inset, className, ...props }: ComponentProps<typeof Menu.Label> & { inset?: boolean }) {
    return (
      <Menu.Label className={cn('px-2 py-1.5 font-semibold text-fg text-ui', inset && indent, className)} {...props} />
    );
  }

  function Separator({ className, ...props }: ComponentProps<typeof Menu.Separator>) {
    return <Menu.Separator className={cn('-mx-1 my-1 h-px bg-line', className)} {...props} />;
  }

  function SubTrigger({
    icon,
    inset,
    className,
    children,
    ...props
  }: ComponentProps<typeof Menu.SubTrigger> & Omit<MenuItemLook, 'destructive'>) {
    return (
      <Menu.SubTrigger className={cn(menuRow, inset && indent, className)} {...props}>
        {icon}
        {children}
        <ChevronRight className="-mr-0.5 ml-auto" />
      </Menu.SubTrigger>
    );
  }

  function SubContent({
    zIndex = level,
    className,
    style,
    ...props
  }: ComponentProps<typeof Menu.SubContent> & MenuLevel) {
    return (
      <Menu.Portal>
        <Menu.SubContent
          sideOffset={6}
          alignOffset={-4}
          collisionPadding={8}
          className={cn(menuPanel, className)}
          style={{ ...style, zIndex }}
          {...props}
        />
      </Menu.Portal>
    );
  }

  return { Item, RadioItem, Label, Separator, SubTrigger, SubContent };
}
