// The agent's conversations, with their messages, tool calls and images.
import { createUniqueId } from '@/lib/utils/random-token';
import { nextTimestamp } from './clock';
import type { ImageLibrary, StoredImage } from './images';
import { isRunning, type Job } from './jobs';

/**
 * Keeps two parallel records for a conversation: the messages, and the groups of image iterations.
 * Tool calls and their results sit in separate messages and are matched by call id when open calls
 * are looked up. An iteration's content is either a live job or a fixed list of image ids, and the
 * functions at the end tell the two apart by the `predictions` property. Images are held by id
 * only and looked up in the library on each request, so results that arrive later and deletions
 * show without any update here.
 */
export interface ToolCall {
  readonly id: string;
  readonly name: string;
  readonly arguments: Readonly<Record<string, unknown>>;
}

export interface ToolResult {
  readonly toolCallId: string;
  readonly result: unknown;
}

export interface Message {
  readonly id: string;
  readonly role: 'user' | 'assistant' | 'tool';
  readonly content: string;
  readonly createdAt: number;
  readonly toolCalls?: readonly ToolCall[];
  readonly toolResults?: readonly ToolResult[];
  /** Ids of the images that the message refers to. */
  readonly referenceImageIds?: readonly string[];
}

export interface Iteration {
  readonly id: string;
  readonly iterationIndex: number;
  readonly editPrompt: string | null;
  readonly createdAt: number;
  /** The job that creates the images, or the ids of existing images. */
  readonly content: Job | readonly string[];
}

export interface MaterialGroup {
  readonly id: string;
  readonly groupIndex: number;
  readonly prompt: string;
  readonly model: string;
  readonly createdAt: number;
  readonly iterations: Iteration[];
}

export interface PlacedImage {
  readonly image: StoredImage;
  readonly gridPosition: number;
  readonly groupIndex: number;
  readonly iterationIndex: number;
}

export class Conversation {
  /**
   * Moves on with each added message and iteration. Adding to `serviceToolResults` leaves it
   * alone.
   */
  updatedAt: number;
  readonly messages: Message[] = [];
  readonly groups: MaterialGroup[] = [];
  /** Results of the service's own tools, by call id, so that a repeated call starts nothing new. */
  readonly serviceToolResults = new Map<string, object>();

  constructor(
    readonly title: string,
    readonly id = `conv_${createUniqueId()}`,
    readonly createdAt = nextTimestamp(),
  ) {
    this.updatedAt = createdAt;
  }

  addMessage(message: Omit<Message, 'id' | 'createdAt'>): void {
    // Set first, so that the message and the conversation carry the same time.
    this.updatedAt = nextTimestamp();
    this.messages.push({ ...message, id: createUniqueId(), createdAt: this.updatedAt });
  }

  /** Tool calls without a result. */
  openCalls(): ToolCall[] {
    // Results are collected over all messages first, because a result stands in another message
    // than its call. With calls a and b and a result for a, only b is returned.
    const completedIds = new Set(
      this.messages.flatMap(({ toolResults = [] }) => toolResults.map(({ toolCallId }) => toolCallId)),
    );
    return this.messages.flatMap(({ toolCalls = [] }) => toolCalls.filter(({ id }) => !completedIds.has(id)));
  }

  addGroup(prompt: string, model: string, content: Iteration['content']): MaterialGroup {
    // `groupIndex` is the length before the push, so it matches the position in `groups` as long
    // as no group is removed or reordered.
    const group: MaterialGroup = {
      id: `group_${createUniqueId()}`,
      groupIndex: this.groups.length,
      prompt,
      model,
      createdAt: nextTimestamp(),
      iterations: [],
    };
    this.groups.push(group);
    // Gives the group its iteration 0, which has no edit prompt, and also updates `updatedAt`.
    this.addIteration(group, null, content);
    return group;
  }

  addIteration(group: MaterialGroup, editPrompt: string | null, content: Iteration['content']): Iteration {
    const iteration: Iteration = {
      id: `iter_${createUniqueId()}`,
      iterationIndex: group.iterations.length,
      editPrompt,
      createdAt: nextTimestamp(),
      content,
    };
    group.iterations.push(iteration);
    this.updatedAt = iteration.createdAt;
    return iteration;
  }

  /** All images of the conversation, in the order of groups and their iterations. */
  placedImages(library: ImageLibrary): PlacedImage[] {
    return this.groups.flatMap((group) =>
      group.iterations.flatMap((iteration) => placeImages(library, group, iteration)),
    );
  }
}

/**
 * An array of ids has no `predictions` property, so existing images count as not running.
 */
export const isIterationRunning = ({ content }: Iteration): boolean =>
  'predictions' in content && content.predictions.some(isRunning);

/** The finished images of an iteration, without deleted ones. */
export function placeImages(library: ImageLibrary, group: MaterialGroup, iteration: Iteration): PlacedImage[] {
  const { content, iterationIndex } = iteration;
  const ids = 'predictions' in content ? content.predictions.map(({ result }) => result?.imageId) : content;
  // The position is the index before gaps are dropped, so the remaining images keep their places:
  // if the second of three images was deleted, the others have positions 0 and 2.
  return ids.flatMap((id, gridPosition) => {
    const image = library.get(id ?? '');
    return image ? { image, gridPosition, groupIndex: group.groupIndex, iterationIndex } : [];
  });
}
