/** The user's answer to a card, as chips. */
import { Check, Target } from 'lucide-react';
import { useCatalogNames } from '@/components/ai/panel/catalog-names';
import { Swatch } from '@/components/editor/Swatch';
import { IconSetStyleGlyph } from '@/components/iconset/workspace/IconSetStyleGlyph';
import { Icon } from '@/components/ui';
import { ICON_STYLES } from '@/config/ai/icon-styles';
import { USAGE_CATEGORIES } from '@/config/ai/usages';
import { useLanguage } from '@/i18n';
import { ICONSET_TEXTS } from '@/i18n/icon-set';
import type { AgentCardAnswer, AgentCardOption, AgentColorField } from '@/lib/agent/cards';
import type { AgentToolCall } from '@/lib/agent/records';
import { getAiModelDisplayName } from '@/lib/ai/model-ids';
import { isIconSetStyle } from '@/lib/icon-set/icon-set-spec';
import { hexaToRgba } from '@/lib/utils/hexa-to-rgba';
import { readAgentColor } from '@/lib/utils/read-agent-color';
import { normalizeCardAnswer } from '../cards/card-answer';
import { toAgentCard } from '../cards/tool-card';
import { AnswerChip, CardAnswerChip, type ChipOption } from './AnswerChip';

export interface ToolAnswerSummaryProps {
  readonly toolCall: AgentToolCall;
  readonly result: unknown;
}

type Answer<Type extends AgentCardAnswer['type']> = Extract<AgentCardAnswer, { readonly type: Type }>;

/** Returns null for skipped questions and for payments, which have no answer to show. */
export function readShownAnswer({ name }: AgentToolCall, result: unknown): AgentCardAnswer | null {
  const answer = normalizeCardAnswer(result);
  const isPayment = name === 'show_payment_options' || name === 'show_payment_card';
  return answer?.type === 'skipped' || isPayment ? null : answer;
}

export function ToolAnswerSummary({ toolCall, result }: ToolAnswerSummaryProps) {
  const answer = readShownAnswer(toolCall, result);
  if (!answer) return null;
  const { name, arguments: args } = toolCall;
  const { options, colorFields = [] } = toAgentCard(toolCall);
  if (name === 'ask_style' && answer.type === 'single') {
    return <StyleChip id={answer.selected} isIconSet={args.workspace === 'iconset'} />;
  }
  if (name === 'ask_usage' && answer.type === 'single') return <UsageChip id={answer.selected} />;
  if (name === 'ask_color' && answer.type === 'color') return <ColorChips answer={answer} fields={colorFields} />;
  if (name === 'ask_question' && answer.type !== 'color') return <OptionChips answer={answer} options={options} />;
  if (answer.type === 'single') {
    return (
      <AnswerChip>
        <Check />
        {name === 'ask_model' ? getAiModelDisplayName(answer.selected) : answer.label || answer.selected}
      </AnswerChip>
    );
  }
  return answer.type === 'multiple' ? <Chips options={answer.options} /> : null;
}

function StyleChip({ id, isIconSet }: { readonly id: string; readonly isIconSet: boolean }) {
  const { language } = useLanguage();
  const { getStyleName } = useCatalogNames();
  const style = ICON_STYLES.find((entry) => entry.id === id);
  if (isIconSetStyle(id) && (isIconSet || !style)) {
    return (
      <AnswerChip>
        <IconSetStyleGlyph style={id} />
        {ICONSET_TEXTS[language][id]}
      </AnswerChip>
    );
  }
  if (!style) return null;
  return (
    <AnswerChip>
      <Icon icon={style.icon} />
      {getStyleName(id)}
    </AnswerChip>
  );
}

function UsageChip({ id }: { readonly id: string }) {
  const label = describeUsage(id, useCatalogNames());
  return (
    label && (
      <AnswerChip>
        <Target />
        {label}
      </AnswerChip>
    )
  );
}

function describeUsage(
  id: string,
  { getUsageName, getSubUsageName }: ReturnType<typeof useCatalogNames>,
): string | null {
  const category = USAGE_CATEGORIES.find((entry) => entry.id === id);
  if (category) return getUsageName(category);
  for (const parent of USAGE_CATEGORIES) {
    const found = parent.subCategories.find((entry) => entry.id === id);
    if (found) return `${getUsageName(parent)} › ${getSubUsageName(found)}`;
  }
  return null;
}

interface ColorChipsProps {
  readonly answer: Answer<'color'>;
  readonly fields: readonly AgentColorField[];
}

function ColorChips({ answer, fields }: ColorChipsProps) {
  return (
    <div className="flex flex-wrap justify-end gap-2">
      {Object.entries(answer.values).map(([key, value]) => (
        <AnswerChip key={key}>
          <Swatch fill={hexaToRgba(readAgentColor(value) ?? '#00000000')} className="rounded-full" />
          {fields.find((field) => field.key === key)?.label ?? key}
          <code className="font-mono text-fg-muted text-meta">{value}</code>
        </AnswerChip>
      ))}
    </div>
  );
}

interface OptionChipsProps {
  readonly answer: Answer<'single' | 'multiple'> | Answer<'skipped'>;
  readonly options: readonly AgentCardOption[];
}

function OptionChips({ answer, options }: OptionChipsProps) {
  if (answer.type === 'skipped') return null;
  const find = (id: string) => options.find((option) => option.id === id);
  if (answer.type === 'single') {
    const { selected, label, description } = answer;
    return <CardAnswerChip option={find(selected) ?? { id: selected, label: label || selected, description }} />;
  }
  const chosen = answer.selected.map(
    (id) => find(id) ?? answer.options.find((option) => option.id === id) ?? { id, label: id },
  );
  return <Chips options={chosen} />;
}

const Chips = ({ options }: { readonly options: readonly ChipOption[] }) => (
  <div className="flex flex-wrap justify-end gap-2">
    {options.map((option) => (
      <CardAnswerChip key={option.id} option={option} />
    ))}
  </div>
);
