import { AgentMarkdown } from './AgentMarkdown';
import { getTextAroundCard } from './AgentMessageBubble';
import { AgentRow, WaitingDots } from './MessageRow';

const CARD_FENCE = '```card';

/** Whether the text has an inline card that is still incomplete. */
function isOpenOnCard(content: string): boolean {
  const start = content.toLowerCase().indexOf(CARD_FENCE);
  return start >= 0 && !content.includes('```', start + CARD_FENCE.length);
}

export function StreamingAssistantBubble({ content }: { readonly content: string }) {
  const text = isOpenOnCard(content) ? '' : getTextAroundCard(content);
  return (
    <AgentRow>
      {text.trim() ? <AgentMarkdown content={text} isStreaming /> : <WaitingDots>Preparing options...</WaitingDots>}
    </AgentRow>
  );
}
