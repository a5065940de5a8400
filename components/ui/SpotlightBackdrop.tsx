import { cn } from '@/lib/utils/cn';

export interface SpotlightBackdropProps {
  intensity?: 'subtle' | 'normal';
  className?: string;
}

// Lights that stand still are painted once: blended ones would be composed anew for each frame of the dialog.
const light =
  'absolute size-[70%] animate-blob rounded-full mix-blend-overlay blur-[80px] motion-reduce:animate-none motion-reduce:opacity-30 motion-reduce:mix-blend-normal';

/**
 * Three faint lights that drift behind a dialog or brand screen. On a layer of their own: or blurring them, which takes
 * long without a graphics card, would be done again for each thing that changes before them.
 */
export function SpotlightBackdrop({ intensity = 'normal', className }: SpotlightBackdropProps) {
  return (
    <div
      aria-hidden="true"
      className={cn(
        'pointer-events-none absolute inset-0 overflow-hidden rounded-[inherit] will-change-transform',
        intensity === 'subtle' ? 'opacity-40' : 'opacity-80',
        className,
      )}
    >
      <div className={cn(light, '-top-1/4 -left-1/4 bg-[#fff]/20')} />
      <div className={cn(light, '-top-1/4 -right-1/4 bg-fg-faint/20 [animation-delay:2s]')} />
      <div className={cn(light, '-bottom-1/3 left-[15%] bg-[#fff]/15 [animation-delay:4s]')} />
    </div>
  );
}
