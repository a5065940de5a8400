// Shows a long conversation with the agent for the benchmark. `fetch` is replaced by one that streams a long response.
import { createElement as create } from 'react';
import { createRoot } from 'react-dom/client';
import '@/app/agent/agent.css';
import { AgentChat } from '@/app/agent/AgentChat';
import styles from '@/app/root.css?inline';
import { AIWebSocketProvider } from '@/client/ai/AIWebSocketProvider';
import { TooltipProvider } from '@/components/ui';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { LONG_TEXT } from '@/service/agent/long-text';
import { useAgentStore } from '@/stores/agent';
import { sampleSession } from '@/stores/testing/test-session';
import { pause, waitFor } from './frames.page';
import { watchPage } from './watch.page';

/**
 * Mounts the chat with a replaced `fetch`, fills the store with messages, then measures an idle
 * stretch and one during which a reply streams in. `openConversation` has to run first, because it
 * installs the replacement and renders the textarea that `sendMessage` types into. The store's
 * `isStreaming` flag marks where the reply starts and ends.
 */
const PIECE_MS = 20;
const pieces = LONG_TEXT.match(/[\s\S]{1,16}/g) ?? [];

export async function openConversation(length: number): Promise<void> {
  document.head.append(Object.assign(document.createElement('style'), { textContent: styles }));
  window.fetch = async (url) =>
    String(url).endsWith('/chat') ? new Response(streamResponse()) : Response.json({}, { status: 404 });
  const box = document.body.appendChild(document.createElement('div'));
  box.style.cssText = 'display: flex; height: 100vh';
  const chat = create(AgentChat, { session: sampleSession('ada'), agentAuthToken: 'token' });
  createRoot(box).render(
    create(TestLanguage, null, create(TooltipProvider, null, create(AIWebSocketProvider, null, chat))),
  );
  await waitFor(() => document.querySelector('textarea') !== null);
  useAgentStore.getState().setMessages(
    Array.from({ length }, (_, index) => ({
      id: String(index),
      role: index % 2 ? 'assistant' : 'user',
      content: `**Message ${index}.** One clear shape, few colours, and enough contrast.`,
    })),
  );
  await pause(2000);
}

/**
 * Copies the pieces because `shift` empties the list and each request needs them all. Once the
 * copy is empty, `[DONE]` tells the reader that the reply is over.
 */
function streamResponse(): ReadableStream<Uint8Array> {
  const encoder = new TextEncoder();
  const left = [...pieces];
  return new ReadableStream({
    async pull(controller) {
      await pause(PIECE_MS);
      const content = left.shift();
      const data = content === undefined ? '[DONE]' : JSON.stringify({ type: 'content', content });
      controller.enqueue(encoder.encode(`data: ${data}\n\n`));
    },
  });
}

/** The longest freeze of the page while a response streams in, and in the same time without one. */
export async function streamLongResponse(): Promise<Record<'still' | 'streaming', number>> {
  const { pause: still } = await watchPage(async () => {
    // Idles for the time that the pieces take at least: 5,000 characters make 313 pieces, or about
    // 6.3 seconds.
    await pause(pieces.length * PIECE_MS);
  });
  const { pause: streaming } = await watchPage(async () => {
    sendMessage('#long');
    // The Enter key is sent in a later task, so the flag is still false here. Without this wait
    // the next one would end at once, before any streaming.
    await waitFor(() => useAgentStore.getState().isStreaming);
    await waitFor(() => !useAgentStore.getState().isStreaming);
  });
  return { still, streaming };
}

function sendMessage(text: string): void {
  const box = document.querySelector('textarea');
  // React overrides `value` on the element to track it. Calling the prototype's setter goes around
  // that, so React sees a difference and handles the input event as a change.
  Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(box, text);
  box?.dispatchEvent(new Event('input', { bubbles: true }));
  // A later task gives React time to render the typed text before Enter is handled.
  setTimeout(() => box?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })));
}
