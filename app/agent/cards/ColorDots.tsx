import { Swatch } from '@/components/editor/Swatch';
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { readAgentColor } from '@/lib/utils/read-agent-color';

const MAX_DOTS = 4;

/** Overlapping round swatches. Renders nothing without a valid colour. */
export function ColorDots({ colors }: { readonly colors: readonly string[] }) {
  const shown = colors.flatMap((color) => readAgentColor(color) ?? []).slice(0, MAX_DOTS);
  if (shown.length === 0) return null;
  return (
    <span aria-hidden="true" className="-space-x-1 flex shrink-0">
      {shown.map((color) => (
        <Swatch key={color} fill={hexaToRgba(color)} className="size-4 rounded-full" />
      ))}
    </span>
  );
}
