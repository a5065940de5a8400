/** Parses the service's conversation records. Invalid records are left out. */
import { isNonEmptyText, isRecord, textOrNull, toNumber, toText } from '@/lib/utils/records';
import { normalizeGenerationMeta } from '../ai/stored-generation-meta';
import type {
  AgentConversation,
  AgentImageReference,
  AgentMaterialGroup,
  AgentMaterialImage,
  AgentMaterialIteration,
  AgentMessage,
  AgentToolCall,
  AgentToolResult,
} from './records';

type Fields = Readonly<Record<string, unknown>>;

/** Reads the entries of the list `value[name]`. Leaves out those for which `read` returns null. */
const readEach = <Entry>(value: unknown, name: string, read: (fields: Fields) => Entry | null): readonly Entry[] => {
  const list = isRecord(value) ? value[name] : null;
  return Array.isArray(list) ? list.flatMap((entry) => (isRecord(entry) ? (read(entry) ?? []) : [])) : [];
};

export const parseConversations = (body: unknown): readonly AgentConversation[] =>
  readEach(body, 'conversations', ({ id, title, updatedAt }) =>
    isNonEmptyText(id) ? { id, title: toText(title), updatedAt: toText(updatedAt) } : null,
  );

/** Tool calls are stored as the model wrote them, so `readCall` has to normalise them. */
export const parseMessages = (body: unknown, readCall: (call: unknown) => AgentToolCall): readonly AgentMessage[] =>
  readEach(body, 'messages', (message) => readMessage(message, readCall));

export const parseMaterialGroups = (body: unknown): readonly AgentMaterialGroup[] =>
  readEach(body, 'materialGroups', readGroup);

export const hasMorePages = (body: unknown): boolean =>
  isRecord(body) && isRecord(body.pagination) && body.pagination.hasMore === true;

function readMessage(message: Fields, readCall: (call: unknown) => AgentToolCall): AgentMessage | null {
  const { id, role, content, metadata } = message;
  if (role !== 'user' && role !== 'assistant' && role !== 'tool') return null;
  const toolCalls = readEach(message, 'toolCalls', readCall);
  const toolResults = readEach(message, 'toolResults', readToolResult);
  const imageReferences = readEach(metadata, 'imageReferences', readImageReference);
  const isError = isRecord(metadata) && metadata.uiVariant === 'error';
  return {
    id: toText(id),
    role,
    content: toText(content),
    ...(toolCalls.length > 0 && { toolCalls }),
    ...(toolResults.length > 0 && { toolResults }),
    ...((imageReferences.length > 0 || isError) && {
      metadata: { imageReferences, ...(isError && { uiVariant: 'error' }) },
    }),
  };
}

const readToolResult = ({ toolCallId, result }: Fields): AgentToolResult | null =>
  isNonEmptyText(toolCallId) ? { toolCallId, result } : null;

function readImageReference(image: Fields): AgentImageReference | null {
  const read = readImage(image);
  return read && { ...read, groupIndex: toNumber(image.groupIndex), iterationIndex: toNumber(image.iterationIndex) };
}

function readGroup(group: Fields): AgentMaterialGroup | null {
  const { id } = group;
  if (!isNonEmptyText(id)) return null;
  return {
    id,
    conversationId: toText(group.conversationId),
    groupIndex: toNumber(group.groupIndex),
    prompt: toText(group.prompt),
    model: toText(group.model),
    iterations: readEach(group, 'iterations', readIteration).toSorted((a, b) => a.iterationIndex - b.iterationIndex),
    createdAt: toText(group.createdAt),
  };
}

function readIteration(iteration: Fields): AgentMaterialIteration | null {
  const { id, editPrompt } = iteration;
  if (!isNonEmptyText(id)) return null;
  return {
    id,
    groupId: toText(iteration.groupId),
    iterationIndex: toNumber(iteration.iterationIndex),
    editPrompt: textOrNull(editPrompt),
    createdAt: toText(iteration.createdAt),
    images: readEach(iteration, 'images', readImage).toSorted((a, b) => a.gridPosition - b.gridPosition),
  };
}

function readImage(image: Fields): AgentMaterialImage | null {
  const { id, aiImageId, imageUrl, thumbnailUrl, displayName } = image;
  if (typeof imageUrl !== 'string' || !imageUrl) return null;
  const generationMeta = normalizeGenerationMeta(image.generationMeta);
  return {
    id: toText(id),
    aiImageId: toText(aiImageId),
    gridPosition: toNumber(image.gridPosition),
    imageUrl,
    ...(typeof thumbnailUrl === 'string' && thumbnailUrl && { thumbnailUrl }),
    ...(typeof displayName === 'string' && displayName && { displayName }),
    ...(generationMeta && { generationMeta }),
  };
}
