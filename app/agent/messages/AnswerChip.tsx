import type { ReactNode } from 'react';
import type { AgentCardOption } from '@/lib/agent/cards';
import { ColorDots } from '../cards/ColorDots';
import { withColorSwatches } from '../cards/color-markers';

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
