// Adds two conversations with the agent: a long one, and one with generated and edited images.
import type { Account } from './accounts';
import { Conversation, type MaterialGroup } from './conversations';

/**
 * Fills an account with example conversations whose ids and times are fixed, so each run gives the
 * same data. It writes messages and groups directly instead of using the methods of
 * `Conversation`, which would assign random ids and current times. The second conversation refers
 * to images that the library must already contain, so the images have to be added first. Both
 * conversations take their message times from a clock that advances one minute per message.
 */
const FIRST_DAY = Date.UTC(2026, 0, 20, 9);
const MINUTE_MS = 60_000;
const LONG_COUNT = 120;

export function addConversations({ conversations, images }: Account): void {
  const long = new Conversation('Many questions about icons', 'conv_pro_1', FIRST_DAY);
  for (let index = 0; index < LONG_COUNT; index++) {
    const isQuestion = index % 2 === 0;
    // Question and answer share a number: indexes 0 and 1 give 1, and 118 and 119 give 60.
    const number = Math.floor(index / 2) + 1;
    const content = isQuestion
      ? `Question ${number}: what makes a good icon?`
      : `**Answer ${number}.** One clear shape, few colours, and enough contrast.`;
    addMessage(long, { role: isQuestion ? 'user' : 'assistant', content });
  }
  conversations.set(long.id, long);

  // Takes the three newest AI images. With fewer than three, the account gets only the long
  // conversation.
  const [first, second, edited] = images.aiImages();
  if (!first || !second || !edited) return;
  // 60 * 24 minutes puts this conversation one day after the first.
  const drawn = new Conversation('Draw a star', 'conv_pro_2', FIRST_DAY + 60 * 24 * MINUTE_MS);
  const toolCall = { id: 'call_pro_1', name: 'generate_image', arguments: { customPrompt: 'A star', count: 2 } };
  addMessage(drawn, { role: 'user', content: 'Draw a star' });
  addMessage(drawn, { role: 'assistant', content: 'I will draw two versions of that.', toolCalls: [toolCall] });
  const result = { success: true, result: { status: 'completed', imageIds: [first.id, second.id] } };
  // Carries the id of the call above, so `openCalls` finds nothing left to execute.
  addMessage(drawn, { role: 'tool', content: '', toolResults: [{ toolCallId: toolCall.id, result }] });
  addMessage(drawn, { role: 'assistant', content: 'Here they are. Which one do you like better?' });
  drawn.groups.push(createGroup(drawn, first.model, [[first.id, second.id], [edited.id]]));
  conversations.set(drawn.id, drawn);
}

function addMessage(conversation: Conversation, message: Omit<Conversation['messages'][number], 'id' | 'createdAt'>) {
  // Advances before the message is added, so the first message is one minute later than the
  // conversation itself.
  conversation.updatedAt += MINUTE_MS;
  const id = `${conversation.id}_${conversation.messages.length + 1}`;
  conversation.messages.push({ ...message, id, createdAt: conversation.updatedAt });
}

/**
 * Each inner list of image ids becomes one iteration. Here the first holds the two drawn images
 * and the second the edited one, dated a minute later and with an edit prompt.
 */
const createGroup = (
  { id, createdAt }: Conversation,
  model: string,
  images: readonly (readonly string[])[],
): MaterialGroup => ({
  id: `${id}_group`,
  groupIndex: 0,
  prompt: 'A star',
  model,
  createdAt,
  iterations: images.map((content, iterationIndex) => ({
    id: `${id}_${iterationIndex}`,
    iterationIndex,
    editPrompt: iterationIndex === 0 ? null : 'In other colours',
    createdAt: createdAt + iterationIndex * MINUTE_MS,
    content,
  })),
});
