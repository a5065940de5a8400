import type { IconSetStyle } from '@/lib/icon-set/icon-set-spec';

const STAR = '12,3 14.8,8.7 21,9.6 16.5,14 17.6,20.2 12,17.3 6.4,20.2 7.5,14 3,9.6 9.2,8.7';
const RIGHT_HALF = '12,3 14.8,8.7 21,9.6 16.5,14 17.6,20.2 12,17.3';
const CROSS =
  '10,3 14,3 14,8 17,8 17,10 22,10 22,14 17,14 17,17 14,17 14,22 10,22 10,17 7,17 7,14 2,14 2,10 7,10 7,8 10,8';

export function IconSetStyleGlyph({ style }: { readonly style: IconSetStyle }) {
  return (
    <svg aria-hidden="true" width="24" height="24" viewBox="0 0 24 24" fill="none">
      <GlyphShapes style={style} />
    </svg>
  );
}

function GlyphShapes({ style }: { readonly style: IconSetStyle }) {
  switch (style) {
    case 'rounded':
      return <polygon points={STAR} stroke="currentColor" strokeWidth="2.5" strokeLinejoin="round" />;
    case 'solid':
      return <polygon points={STAR} fill="currentColor" stroke="currentColor" strokeWidth="1.5" />;
    case 'duotone':
      return (
        <>
          <polygon points={STAR} fill="#c4b5fd" />
          <polygon points={RIGHT_HALF} fill="#7c3aed" />
          <polygon points={STAR} stroke="#7c3aed" strokeWidth="1.5" strokeLinejoin="round" />
        </>
      );
    case 'flat':
      return (
        <>
          <polygon points={STAR} fill="#60a5fa" />
          <polygon points={RIGHT_HALF} fill="#2563eb" />
        </>
      );
    case 'pixel':
      return <polygon points={CROSS} fill="currentColor" />;
    default:
      return <polygon points={STAR} stroke="currentColor" strokeWidth="1.5" />;
  }
}
