import { cn } from '@/lib/utils/cn';

/** Shows any CSS background, such as a colour or a gradient, over squares that reveal transparency. */
export function Swatch({ fill, className }: { fill: string; className?: string }) {
  return (
    <span
      className={cn(
        'checkered forced-color-adjust-none block size-4 shrink-0 overflow-hidden rounded-chip outline outline-line-strong -outline-offset-1',
        className,
      )}
    >
      <span className="block size-full" style={{ background: fill }} />
    </span>
  );
}
