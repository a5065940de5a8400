import type { ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { Button, type ButtonProps, type ButtonSize } from './Button';
import { Tooltip, type TooltipProps } from './Tooltip';

export interface IconButtonProps extends Omit<ButtonProps, 'children' | 'asChild' | 'size'> {
  /** Accessible name; also the tooltip, unless `tooltip` is given. */
  label: string;
  icon: ReactNode;
  size?: Exclude<ButtonSize, 'action'>;
  /** `false` for buttons that need no explanation. */
  tooltip?: ReactNode | false;
  tooltipSide?: TooltipProps['side'];
  tooltipDelay?: number;
}

const squares = { sm: 'size-control-sm', md: 'size-control', lg: 'size-control-lg' };

export function IconButton({
  label,
  size = 'md',
  variant = 'ghost',
  tooltip = label,
  tooltipSide,
  tooltipDelay,
  className,
  ...props
}: IconButtonProps) {
  return (
    <Tooltip content={tooltip} side={tooltipSide} delay={tooltipDelay}>
      <Button
        aria-label={label}
        variant={variant}
        size={size}
        className={cn(
          'px-0 has-[>svg:first-child]:pl-0',
          variant === 'secondary' && 'text-fg-muted hover:text-fg',
          squares[size],
          className,
        )}
        {...props}
      />
    </Tooltip>
  );
}
