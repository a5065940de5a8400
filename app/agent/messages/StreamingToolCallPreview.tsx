/** Previews a tool call while its arguments are still arriving. A card grows with each option. */
import type { ReactNode } from 'react';
import { Swatch } from '@/components/editor/Swatch';
import { Skeleton, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { StreamingToolCall, ToolArguments } from '@/lib/agent/records';
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { readAgentColor } from '@/lib/utils/read-agent-color';
import { isRecord, textOrUndefined, toText } from '@/lib/utils/records';
import { CardFrame, OptionRowText, optionRow } from '../cards/CardFrame';
import { ColorDots } from '../cards/ColorDots';
import { withColorSwatches } from '../cards/color-markers';
import { isCardTool } from '../tools/tool-kinds';
import { WaitingText } from '../waiting';
import { AgentRow } from './MessageRow';
import { ToolBlock, ToolRow } from './ToolRow';
import { describeStartingTool } from './tool-names';

export function StreamingToolCallPreview({ toolCall }: { readonly toolCall: StreamingToolCall }) {
  const { language } = useLanguage();
  const { name, partialArguments: args } = toolCall;
  if (!isCardTool(name)) {
    return (
      <AgentRow>
        <ToolBlock>
          <ToolRow glyph={<Spinner className="text-fg-muted" />} name={describeStartingTool(name, language)} />
        </ToolBlock>
      </AgentRow>
    );
  }
  const question = textOrUndefined(args.question);
  if (name === 'ask_color') {
    return (
      <GrowingCard question={question || 'Choose colors'} status="Preparing color picker...">
        {readList(args.fields).map(renderField)}
      </GrowingCard>
    );
  }
  if (!question) return <GrowingCard status="Preparing selection..." />;
  return (
    <GrowingCard question={question} status={describeLoading(args)}>
      {readList(args.options).map(renderOption)}
    </GrowingCard>
  );
}

const describeLoading = ({ selectionMode }: ToolArguments): string =>
  selectionMode === 'multiple' ? 'Loading options for multiple selection...' : 'Loading options...';

interface GrowingCardProps {
  readonly question?: string;
  readonly status: string;
  readonly children?: readonly ReactNode[];
}

function GrowingCard({ question, status, children = [] }: GrowingCardProps) {
  return (
    <AgentRow>
      <CardFrame title={question} footer={<WaitingText>{status}</WaitingText>}>
        <div className="flex flex-col gap-1.5">
          {children.length > 0 ? (
            children
          ) : (
            <>
              <Skeleton className="h-11 rounded-control" />
              <Skeleton className="h-11 rounded-control" />
            </>
          )}
        </div>
      </CardFrame>
    </AgentRow>
  );
}

function renderOption(option: ToolArguments, index: number): ReactNode {
  const name = `Option ${index + 1}`;
  const { label, description, colors } = withColorSwatches({
    label: toText(option.label) || name,
    description: textOrUndefined(option.description),
    colors: Array.isArray(option.colors) ? option.colors.filter((color) => typeof color === 'string') : [],
  });
  return (
    <div key={name} className={optionRow}>
      <OptionRowText label={label || toText(option.id) || name} description={description} />
      <ColorDots colors={colors} />
    </div>
  );
}

function renderField(field: ToolArguments, index: number): ReactNode {
  const name = `Color ${index + 1}`;
  return (
    <div key={name} className={optionRow}>
      <OptionRowText
        label={toText(field.label) || toText(field.key) || name}
        description={textOrUndefined(field.description)}
      />
      <Swatch fill={hexaToRgba(readAgentColor(field.defaultColor) ?? '#000000')} />
    </div>
  );
}
const readList = (value: unknown): readonly ToolArguments[] => (Array.isArray(value) ? value.filter(isRecord) : []);
