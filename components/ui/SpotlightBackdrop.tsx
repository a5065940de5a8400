import { cn } from '@/lib/utils/cn';

export interface SpotlightBackdropProps {
  intensity?: 'subtle' | 'normal';
  className?: string;
}

// With reduced motion, the lights are painted once. Blended ones would be composited again for each frame.
const light =
  'absolute size-[70%] animate-blob rounded-full mix-blend-overlay blur-[80px] motion-reduce:animate-none motion-reduce:opacity-30 motion-reduce:mix-blend-normal';

/**
 * Three faint lights that drift behind a dialog or brand screen. They have a layer of their own because the blur is
 * slow without a graphics card and would otherwise be rendered again for every change in front of it.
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
