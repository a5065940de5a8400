import { Check } from 'lucide-react';
import type { HTMLAttributes, MouseEvent, ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { Badge } from './Badge';
import { Ellipsis } from './Ellipsis';

export interface CardProps extends Omit<HTMLAttributes<HTMLElement>, 'title' | 'onSelect' | 'children'> {
  /** A 20 px mark or 32 px swatch. */
  media?: ReactNode;
  title: string;
  titleClassName?: string;
  /** A second line. */
  detail?: ReactNode;
  /** Properties, shown as badges below the title. */
  badges?: readonly string[];
  selected: boolean;
  onSelect: () => void;
  /** Shows a check mark in the corner while selected: for cards of which several may be chosen. */
  checkMark?: boolean;
  /** Buttons at the right end; they don't select the card. */
  actions?: ReactNode;
  disabled?: boolean;
}

/** A selectable row or tile of 48 px, such as a platform or layer. Without `actions`, the whole card is one button. */
export function Card({
  media,
  title,
  titleClassName,
  detail,
  badges,
  selected,
  onSelect,
  checkMark,
  actions,
  disabled,
  className,
  ...props
}: CardProps) {
  const look = cn(
    'relative flex h-12 min-w-0 items-center gap-2.5 rounded-card border px-2.25 text-left transition-colors',
    selected ? 'chosen border-primary-line bg-primary-soft' : 'border-transparent bg-well hover:bg-control-hover',
    disabled && 'pointer-events-none opacity-50',
    className,
  );
  const select = ({ detail: clickCount }: MouseEvent) => {
    // The second click of a double click would undo the selection.
    if (!checkMark || clickCount < 2) onSelect();
  };
  const choice = { type: 'button', 'aria-pressed': selected, disabled, onClick: select } as const;
  const isMarked = checkMark && selected;
  const name = (
    <Ellipsis className={cn('relative font-medium text-fg text-ui', isMarked && 'mr-3', titleClassName)}>
      {title}
    </Ellipsis>
  );
  const more = (
    <>
      {badges && (
        <span className="mt-0.5 flex gap-1 overflow-hidden">
          {badges.map((badge) => (
            <Badge key={badge}>{badge}</Badge>
          ))}
        </span>
      )}
      {detail && (
        <span className={cn('-mt-px block truncate text-meta', selected ? 'text-fg-muted' : 'text-fg-faint')}>
          {detail}
        </span>
      )}
    </>
  );
  const mark = isMarked && (
    <span className="pointer-events-none absolute top-1.25 right-1.25 flex size-3.5 items-center justify-center rounded-full bg-primary text-on-primary">
      <Check className="size-2.5" strokeWidth={3} />
    </span>
  );

  if (!actions) {
    return (
      <button {...choice} className={look} {...props}>
        {media}
        <span className="min-w-0 flex-1">
          {name}
          {more}
        </span>
        {mark}
      </button>
    );
  }
  return (
    <div className={look} {...props}>
      {media}
      <div className="min-w-0 flex-1">
        <button
          {...choice}
          className="block max-w-full scroll-my-8 text-left outline-none before:absolute before:-inset-px before:rounded-card focus-visible:before:outline-2 focus-visible:before:outline-primary focus-visible:before:outline-offset-2"
        >
          {name}
        </button>
        {more}
      </div>
      <div className="relative -mr-0.5 flex items-center gap-2.5">{actions}</div>
      {mark}
    </div>
  );
}
