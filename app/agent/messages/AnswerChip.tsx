import type { ReactNode } from 'react';
import { Swatch } from '@/components/editor/Swatch';
import type { AgentCardOption } from '@/lib/agent/cards';
import { readAgentColor } from '@/lib/agent/preview-colors';
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { withColorSwatches } from '../cards/color-markers';

/** What the user has chosen, in a few words. */
export const AnswerChip = ({ children }: { readonly children: ReactNode }) => (
  <span className="flex min-h-control min-w-0 items-center gap-2 rounded-control bg-control px-3 py-1 font-medium text-fg text-ui [&_svg]:size-4 [&_svg]:shrink-0">
    {children}
  </span>
);

export type ChipOption = Pick<AgentCardOption, 'id' | 'label' | 'description' | 'colors'>;

export function CardAnswerChip({ option }: { readonly option: ChipOption }) {
  const { label, colors } = withColorSwatches(option);
  return (
    <AnswerChip>
      <ColorDots colors={colors} />
      {label || option.id}
    </AnswerChip>
  );
}

const MAX_DOTS = 4;

/** Round swatches that overlap. Nothing without a colour. */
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
