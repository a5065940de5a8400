import { beforeEach, expect, it } from 'vitest';
import { listConversationImages } from '@/lib/agent/conversation-images';
import type { AgentMessage } from '@/lib/agent/records';
import { sampleGroup, sampleImage } from '@/lib/agent/testing/sample-group';
import { useAgentStore } from './agent';

const store = useAgentStore.getState;
beforeEach(() => store().resetAgent());

const group = (id: string, groupIndex: number, ...images: string[]) =>
  sampleGroup(
    images.map((image) => sampleImage(image)),
    { id, groupIndex },
  );

it('drops repeated tool calls from added and replaced messages', () => {
  const call = (id: string, value: number) => ({ id, name: 'adjust_brightness', arguments: { value } });
  const message: AgentMessage = {
    id: 'm',
    role: 'assistant',
    content: '',
    toolCalls: [call('a', 1), call('a', 2), call('', 3), call('', 3), call('', 4)],
  };
  store().addMessage(message);
  store().setMessages([...store().messages, message]);
  for (const { toolCalls } of store().messages) expect(toolCalls).toEqual([call('a', 1), call('', 3), call('', 4)]);
});

it('increases the epoch only when the conversation changes', () => {
  const before = store().conversationEpoch;
  store().requestImageReference('image');
  store().setCurrentConversationId('one');
  store().setCurrentConversationId('one');
  expect(store()).toMatchObject({ conversationEpoch: before + 1, composerRequest: null });
  store().resetConversation();
  expect(store()).toMatchObject({ conversationEpoch: before + 2, currentConversationId: null });
});

it('moves a changed conversation to the front, and ignores an unknown one', () => {
  const conversations = ['a', 'b'].map((id) => ({ id, title: id, updatedAt: '' }));
  store().setConversations(conversations);
  store().updateConversation('c', { title: 'C' });
  expect(store().conversations).toEqual(conversations);
  store().updateConversation('b', { title: 'B' });
  expect(store().conversations.map(({ title }) => title)).toEqual(['B', 'a']);
});

it('clears the selected image only when another group or iteration is selected', () => {
  store().setMaterialGroups([group('g', 0, 'a'), group('h', 1, 'b')]);
  store().setSelectedIterationIndex(1);
  store().setSelectedImageId('a');
  store().setSelectedGroupIndex(0);
  expect(store()).toMatchObject({ selectedIterationIndex: 1, selectedImageId: 'a' });
  store().setSelectedGroupIndex(1);
  expect(store()).toMatchObject({ selectedIterationIndex: 0, selectedImageId: null });
});

it('lists an image that is in two groups only once, in the first group', () => {
  const images = listConversationImages([group('g', 0, 'a', ''), group('h', 1, 'a', 'b')]);
  expect(images.map(({ aiImageId, groupIndex }) => [aiImageId, groupIndex])).toEqual([
    ['a', 0],
    ['b', 1],
  ]);
});
