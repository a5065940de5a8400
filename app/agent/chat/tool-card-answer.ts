/*
 * Turns what the user picked on a card into the answer for the agent. A choice that is already an
 * object passes through, while a plain id is looked up among the options in the call's arguments.
 */
import type { AgentCardAnswer, CardChoice } from '@/lib/agent/cards';
import type { AgentToolCall } from '@/lib/agent/records';
import { isRecord } from '@/lib/utils/records';
import { withColorSwatches } from '../cards/color-markers';

/** Adds to an option's id what the call says of it. */
export function toCardAnswer({ arguments: args }: AgentToolCall, choice: CardChoice): AgentCardAnswer {
  if (typeof choice !== 'string') return choice;
  const options: readonly unknown[] = Array.isArray(args.options) ? args.options : [];
  const option = options.find((one) => isRecord(one) && one.id === choice);
  // An id that matches no option is still answered, and doubles as the label.
  if (!isRecord(option)) return { type: 'single', selected: choice, label: choice };
  const texts = withColorSwatches({
    label: typeof option.label === 'string' ? option.label : '',
    description: typeof option.description === 'string' ? option.description : undefined,
  });
  // The id replaces a label that came out empty.
  return {
    type: 'single',
    selected: choice,
    label: texts.label || choice,
    ...(texts.description && { description: texts.description }),
    ...(isRecord(option.metadata) && { metadata: option.metadata }),
  };
}
