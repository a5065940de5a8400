// Plans the agent's turn by the first known keyword in the user's message.
import { isRecord } from '@/lib/utils/records';
import type { ToolResult } from '../state/conversations';
import { LONG_TEXT } from './long-text';
import type { PlannedCall, Turn } from './turn';

export interface MessageContext {
  readonly message: string;
  readonly workspace: 'app-icon' | 'iconset';
  /** The first image that the message refers to, or else "current". Null when the conversation has no images. */
  readonly imageRef: string | null;
}

/**
 * Leaves `next` unset, so `planAfterResults` answers the result of such a call with a sentence.
 */
const call = (name: string, args: PlannedCall['arguments'] = {}): Turn => ({ calls: [{ name, arguments: args }] });

const CARD = {
  type: 'question',
  question: 'Which direction do you like?',
  options: [
    { id: 'calm', label: 'Calm', description: 'Soft shapes, few colours', colors: ['#88C0D0', '#ECEFF4'] },
    { id: 'bold', label: 'Bold', description: 'Strong shapes, high contrast', colors: ['#FF4D4F', '#111827'] },
  ],
};

/** Turns that need no image, by keyword. */
const TURNS: Readonly<Record<string, (context: MessageContext) => Turn>> = {
  ask: () =>
    call('ask_question', {
      question: 'What should the icon say?',
      options: [
        { id: 'fast', label: 'It is fast', description: 'Motion and energy' },
        { id: 'safe', label: 'It is safe', description: 'Calm and trust', colors: ['#1D4ED8', '#93C5FD'] },
        { id: 'fun', label: 'It is fun' },
      ],
      allowSkip: true,
    }),
  color: () =>
    call('ask_color', {
      question: 'Which colours do you want?',
      fields: [
        { key: 'main', label: 'Main colour', defaultColor: '#3D5AFE' },
        { key: 'ground', label: 'Background', defaultColor: '#FFFFFF80', allowAlpha: true },
      ],
    }),
  style: ({ workspace }) => call('ask_style', { workspace }),
  usage: () => call('ask_usage', { question: 'What is the icon for?' }),
  model: ({ workspace }) => call('ask_model', { workspace, modelType: 'generation' }),
  pay: () => call('show_payment_options', { reason: 'The next step needs more credits.' }),
  card: () => ({
    text: `Here are two directions.\n\n\`\`\`card\n${JSON.stringify(CARD, null, 2)}\n\`\`\`\n\nChoose one.`,
  }),
  background: () =>
    call('modify_background', { type: 'linear', color: '#3D5AFEFF', endColor: '#00C2A8FF', angle: 135 }),
  position: () => call('update_icon_position', { offsetX: 12, offsetY: -8, rotation: 15 }),
  // The whole message becomes the query, including the keyword that led here.
  search: ({ message }) => call('web_search', { query: message, maxResults: 3 }),
  set: planIconSet,
  '#chain': () => planChain(6),
  '#long': () => ({ text: LONG_TEXT, pieceMs: 20 }),
  '#error': () => ({ text: 'Let me see', end: 'error' }),
  '#loop': () => ({ text: 'Again and again and again', end: 'loop' }),
  '#blocked': () => ({ end: 'blocked' }),
  '#cut': () => ({ text: 'This answer breaks off', end: 'cut' }),
};

/** Turns that work on an image, by keyword. */
const IMAGE_TURNS: Readonly<Record<string, (imageRef: string, message: string) => Turn>> = {
  edit: (imageRef, prompt) => call('edit_image', { imageRef, prompt }),
  upscale: (imageRef) => call('upscale_image', { imageRef, scaleFactor: '2' }),
  vectorize: (imageRef) => call('vectorize_image', { imageRef }),
  svg: (imageRef) => call('vectorize_image', { imageRef }),
  segment: (imageRef) => call('segment_image', { imageRef, numLayers: 4 }),
  export: (imageRef) => call('trigger_export', { imageRef, platform: 'ios' }),
};

/**
 * Tries the card reply first, then the words in the order of the message, then the default of the
 * workspace. "Upscale it, then edit" therefore upscales, wherever the two keywords stand in the
 * tables.
 */
export function planTurn(context: MessageContext): Turn {
  const { message, imageRef, workspace } = context;
  // Has to come before the keywords: "card" is one of them, so the reply to a card would bring up
  // the same card again.
  if (message.startsWith('Card response')) return { text: 'Thank you, I will keep that in mind.' };
  // A leading `#` belongs to the word, so "#long" is a keyword while "long" is not. Underscores do
  // not split words either: "edit_image" does not count as "edit". A message without words gives
  // null and falls through to the defaults.
  for (const word of message.toLowerCase().match(/#?[\p{L}\p{N}_]+/gu) ?? []) {
    // `hasOwn` keeps a word such as "constructor" from finding a member that every object
    // inherits.
    if (Object.hasOwn(TURNS, word)) return TURNS[word]?.(context) ?? {};
    // Without an image, the word is passed over and the search goes on: "edit the color" then asks
    // for colours instead of editing.
    if (imageRef !== null && Object.hasOwn(IMAGE_TURNS, word)) return IMAGE_TURNS[word]?.(imageRef, message) ?? {};
  }
  if (workspace === 'iconset') return planIconSet(context);
  return { text: 'I will draw two versions of that.', ...call('generate_image', { customPrompt: message, count: 2 }) };
}

/**
 * Each call carries the plan for the one after it. From 6, the values are 5, 10, 15, 20, 25 and
 * 30; the 7 below belongs to that start. The last call has no `next`, which ends the chain.
 * Results are ignored, so a failed step does not stop it.
 */
function planChain(left: number): Turn {
  const next = left > 1 ? () => planChain(left - 1) : undefined;
  return { calls: [{ name: 'adjust_brightness', arguments: { value: (7 - left) * 5 }, next }] };
}

/**
 * Split at single spaces, so a double space would add an icon with an empty name.
 */
const ICONS =
  'home search settings user mail camera heart star bell lock cloud trash download calendar map phone image music video folder';

/** Requests an estimate first, then orders the set with that price as the limit. */
function planIconSet({ message }: MessageContext): Turn {
  // Shared by the estimate and the order, so that the price belongs to exactly what is ordered.
  const set = { name: 'Essentials', icons: ICONS.split(' '), style: 'outline', prompt: message.slice(0, 2000) };
  const order = (result: unknown): Turn => {
    // Accepts the estimate itself or wrapped in `result`: `{ totalCredits: 40 }` and `{ result: {
    // totalCredits: 40 } }` both give 40.
    const estimate = isRecord(result) && isRecord(result.result) ? result.result : result;
    const maxCredits = isRecord(estimate) ? estimate.totalCredits : undefined;
    // Without a price there is no limit to set, so nothing is ordered. A price of 0 is a number
    // and goes through.
    if (typeof maxCredits !== 'number') return { text: describeResult('iconset_generate', result) };
    const requestId = `agent-set-${crypto.randomUUID()}`;
    return call('iconset_generate', { ...set, action: 'generate', maxCredits, requestId });
  };
  return {
    text: 'Let me see what such a set costs.',
    calls: [{ name: 'iconset_generate', arguments: { ...set, action: 'estimate' }, next: order }],
  };
}

/** Plans one turn for all results: each gets its planned follow-up, or else a sentence. */
export function planAfterResults(
  results: readonly {
    readonly name: string;
    readonly result: ToolResult['result'];
    readonly next: PlannedCall['next'];
  }[],
): Turn {
  // A follow-up receives its own result only, and failed results too, so it has to check what it
  // gets.
  const turns = results.map(({ name, result, next }) => next?.(result) ?? { text: describeResult(name, result) });
  // Follow-ups without text leave no gap in the sentence. Just `text` and `calls` are merged; an
  // `end` or `pieceMs` of a follow-up is dropped.
  return {
    text: turns.flatMap(({ text }) => text ?? []).join(' '),
    calls: turns.flatMap(({ calls }) => calls ?? []),
  };
}

function describeResult(name: string, result: unknown): string {
  const label = name.replaceAll('_', ' ');
  // Only an explicit `success: false` counts as a failure. Null, a string or a record without
  // `success` reads as done.
  if (!isRecord(result) || result.success !== false) return `The step "${label}" is done.`;
  return `The step "${label}" did not work: ${typeof result.error === 'string' ? result.error : 'no reason was given'}.`;
}
