import { ColorPicker } from '@/components/editor';
import { Button } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AgentColorField } from '@/lib/agent/cards';
import { parseColorToHexa, setHexaAlpha } from '@/lib/utils/color';
import { readAgentColor } from '@/lib/utils/read-agent-color';
import { CardFrame, SkipButton } from './CardFrame';
import type { CardViewProps } from './QuestionCard';
import { useChoice } from './use-choice';

const readStartColor = ({ defaultColor, allowAlpha }: AgentColorField): string => {
  const color = parseColorToHexa(readAgentColor(defaultColor) ?? defaultColor, 100) ?? '#000000FF';
  return allowAlpha ? color.toUpperCase() : setHexaAlpha(color, 100);
};

/** Starts afresh when the fields change while the card is shown. */
export function ColorCard(props: CardViewProps) {
  const { card, onSkip, disabled } = props;
  const fields = card.colorFields ?? [];
  if (fields.length === 0) {
    return <CardFrame title={card.question} footer={onSkip && <SkipButton onSkip={onSkip} disabled={disabled} />} />;
  }
  return <ColorFields key={`${card.id} ${JSON.stringify(fields)}`} {...props} fields={fields} />;
}

interface ColorFieldsProps extends CardViewProps {
  readonly fields: readonly AgentColorField[];
}

function ColorFields({ card, fields, onSelect, onSkip, disabled }: ColorFieldsProps) {
  const { t } = useLanguage();
  const [colors, setColors] = useChoice<ReadonlyMap<string, string>>(
    JSON.stringify(card),
    () => new Map(fields.map((field) => [field.key, readStartColor(field)])),
  );
  const change = ({ key, allowAlpha }: AgentColorField, color: string) =>
    setColors((current) => new Map(current).set(key, allowAlpha ? color : setHexaAlpha(color, 100)));
  const confirm = () => {
    const values = Object.fromEntries([...colors].map(([key, color]) => [key, color.toUpperCase()]));
    onSelect({ type: 'color', values });
  };
  const isInline = fields.length === 1;
  return (
    <CardFrame
      title={card.question}
      footer={
        <>
          {card.allowSkip && onSkip && <SkipButton onSkip={onSkip} disabled={disabled} />}
          <Button variant="primary" className="ml-auto" disabled={disabled} onClick={confirm}>
            {t.agent.cards.confirm}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3">
        {fields.map((field) => (
          <div
            key={field.key}
            className={isInline ? 'flex flex-col gap-2' : 'flex flex-wrap items-center gap-x-3 gap-y-1.5'}
          >
            <div className="min-w-32 flex-1">
              <p className="wrap-anywhere font-medium text-fg">
                {field.label} <code className="font-mono text-fg-faint text-meta">{field.key}</code>
              </p>
              {field.description && <p className="text-fg-muted">{field.description}</p>}
            </div>
            <ColorPicker
              value={colors.get(field.key) ?? '#000000FF'}
              onChange={(color) => change(field, color)}
              showAlpha={field.allowAlpha}
              mode={isInline ? 'inline' : 'popover'}
              label={field.label}
              className={isInline ? undefined : 'w-40 shrink-0'}
            />
          </div>
        ))}
      </div>
    </CardFrame>
  );
}
