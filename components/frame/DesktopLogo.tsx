import { cn } from '@/lib/utils/cn';

const widths = (type: string) => `/logo-256.${type} 256w, /logo-512.${type} 512w`;

/** The logo with a soft glow, 80 px wide unless `className` sets another size. */
export function DesktopLogo({ className }: { readonly className?: string }) {
  return (
    <div className={cn('relative size-20', className)}>
      <div aria-hidden="true" className="absolute inset-0 rounded-full bg-[#fff]/20 blur-2xl" />
      <picture>
        <source type="image/avif" srcSet={widths('avif')} sizes="96px" />
        <source type="image/webp" srcSet={widths('webp')} sizes="96px" />
        <img
          src="/logo-256.png"
          srcSet={widths('png')}
          sizes="96px"
          width={96}
          height={96}
          alt="Glimbra"
          decoding="async"
          draggable={false}
          className="relative size-full object-contain"
        />
      </picture>
    </div>
  );
}
