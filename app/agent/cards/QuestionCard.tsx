import { Button } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';
import type { AgentCard, CardChoice } from '@/lib/agent/cards';
import { CardFrame, SkipButton } from './CardFrame';
import { CardOptionTile } from './CardOptionTile';
import { withColorSwatches } from './color-markers';
import { describeSelectionBounds, getSelectionBounds } from './question-bounds';
import { useChoice } from './use-choice';

export interface CardViewProps {
  readonly card: AgentCard;
  readonly onSelect: (choice: CardChoice) => void;
  readonly onSkip?: () => void;
  readonly disabled: boolean;
}

export function QuestionCard(props: CardViewProps) {
  const { card, onSkip, disabled } = props;
  const isMultiple = card.selectionMode === 'multiple';
  const canBeAnswered = isMultiple ? getSelectionBounds(card).canBeMet : card.options.length > 0;
  // A question that can't be answered must still be skippable.
  if (!canBeAnswered) {
    return <CardFrame title={card.question} footer={onSkip && <SkipButton onSkip={onSkip} disabled={disabled} />} />;
  }
  return isMultiple ? <MultipleChoice key={card.id} {...props} /> : <SingleChoice {...props} />;
}

function SingleChoice({ card, onSelect, onSkip, disabled }: CardViewProps) {
  return (
    <CardFrame
      title={card.question}
      footer={card.allowSkip && onSkip && <SkipButton onSkip={onSkip} disabled={disabled} />}
    >
      <Options card={card}>
        {(option) => (
          <CardOptionTile
            key={option.id}
            option={option}
            onClick={() => onSelect(option.id)}
            disabled={disabled}
            isGrid={card.layout === 'grid'}
            isSelected={false}
            isMultiSelect={false}
          />
        )}
      </Options>
    </CardFrame>
  );
}

function MultipleChoice({ card, onSelect, onSkip, disabled }: CardViewProps) {
  const { cards: texts } = useLanguage().t.agent;
  /** Option ids, in the order of the clicks. */
  const [selected, setSelected] = useChoice<readonly string[]>(JSON.stringify(card), () => []);
  const { min, max } = getSelectionBounds(card);
  const isFull = selected.length >= max;
  const hint = describeSelectionBounds(card);

  const toggle = (id: string) => {
    if (selected.includes(id)) setSelected(selected.filter((selectedId) => selectedId !== id));
    else if (!isFull) setSelected([...selected, id]);
  };
  const confirm = () => {
    const options = selected.flatMap((id) => {
      const option = card.options.find((entry) => entry.id === id);
      if (!option) return [];
      const { label, description } = withColorSwatches(option);
      return [{ id, label: label || id, description, metadata: option.metadata }];
    });
    if (options.length > 0) onSelect({ type: 'multiple', selected: options.map(({ id }) => id), options });
  };
  return (
    <CardFrame
      title={card.question}
      description={fillPlaceholders(texts[hint.text], hint.values)}
      count={fillPlaceholders(texts.selectedCount, { count: selected.length })}
      footer={
        <>
          {card.allowSkip && onSkip && <SkipButton onSkip={onSkip} disabled={disabled} />}
          <Button
            variant="primary"
            className="ml-auto"
            disabled={disabled || selected.length < min || selected.length > max}
            onClick={confirm}
          >
            {texts.confirmSelection}
          </Button>
        </>
      }
    >
      <Options card={card}>
        {(option) => {
          const isSelected = selected.includes(option.id);
          return (
            <CardOptionTile
              key={option.id}
              option={option}
              onClick={() => toggle(option.id)}
              disabled={disabled || (isFull && !isSelected)}
              isGrid={card.layout === 'grid'}
              isSelected={isSelected}
              isMultiSelect
            />
          );
        }}
      </Options>
    </CardFrame>
  );
}

interface OptionsProps {
  readonly card: AgentCard;
  readonly children: (option: AgentCard['options'][number]) => React.ReactNode;
}

const Options = ({ card: { layout, options }, children }: OptionsProps) => (
  <div
    className={layout === 'grid' ? 'grid @lg:grid-cols-4 @sm:grid-cols-3 grid-cols-2 gap-2' : 'flex flex-col gap-1.5'}
  >
    {options.map(children)}
  </div>
);
