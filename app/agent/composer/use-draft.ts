import { useRef, useState } from 'react';
import { MAX_IMAGE_REFERENCES } from '@/lib/agent/conversation-images';

export interface Draft {
  readonly text: string;
  readonly setText: (text: string) => void;
  /** Ids of images, in the order in which they were added. */
  readonly references: readonly string[];
  readonly isFull: boolean;
  readonly addReference: (id: string) => void;
  readonly removeReference: (id: string) => void;
  /** Replaces the text and all references. */
  readonly replace: (text: string, references: readonly string[]) => void;
  /** Empties the draft. A rejected message is restored, unless the user has written something else in the meantime. */
  readonly send: (deliver: (text: string, references: readonly string[]) => Promise<boolean>) => Promise<void>;
  /** Allows the next message to be sent while the previous one is still in flight. */
  readonly allowNextMessage: () => void;
}

export function useDraft(): Draft {
  const [text, setText] = useState('');
  const [references, setReferences] = useState<readonly string[]>([]);
  const isSending = useRef(false);

  const send: Draft['send'] = async (deliver) => {
    const message = text.trim();
    if (!message || isSending.current) return;
    isSending.current = true;
    setText('');
    setReferences([]);
    const isAccepted = await deliver(message, references).catch((error) => {
      console.error('[Agent] Failed to send message:', error);
      return false;
    });
    isSending.current = false;
    if (isAccepted) return;
    setText((written) => written || text);
    setReferences((added) => (added.length > 0 ? added : references));
  };
  return {
    text,
    setText,
    references,
    isFull: references.length >= MAX_IMAGE_REFERENCES,
    addReference: (id) =>
      setReferences((added) => (added.includes(id) ? added : [...added, id].slice(0, MAX_IMAGE_REFERENCES))),
    removeReference: (id) => setReferences((added) => added.filter((entry) => entry !== id)),
    replace: (next, ids) => {
      setText(next);
      setReferences(ids);
    },
    send,
    allowNextMessage: () => {
      isSending.current = false;
    },
  };
}
