/*
 * Lets the user write to the agent, attach images, and stop a response. The field, the chips and
 * the picker all work on one draft, and `isLocked` disables them together while the agent responds
 * or the composer is disabled. Requests from elsewhere on the page come through the store, wait
 * there until the composer is unlocked, and then change the same draft.
 */
import { ArrowUp, Square } from 'lucide-react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { IconButton, TextBox, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { listConversationImages } from '@/lib/agent/conversation-images';
import { useAgentStore } from '@/stores/agent';
import { focusIfNothingFocused } from '../focus-if-nothing-focused';
import { ReferenceChips } from './ReferenceChips';
import { ReferencePicker } from './ReferencePicker';
import { type Draft, useDraft } from './use-draft';

export interface AgentComposerProps {
  /** Resolves to false when the message was rejected. The composer then restores it. */
  readonly onSend: (text: string, imageIds: readonly string[]) => Promise<boolean>;
  /**
   * Without it, the button is disabled while the agent is responding.
   */
  readonly onStop?: () => void;
  readonly disabled?: boolean;
  readonly placeholder?: string;
  /** Set while the agent is responding. */
  readonly isLoading?: boolean;
}

const MAX_LENGTH = 10_000;
/**
 * Both heights are in pixels.
 */
const MIN_HEIGHT = 80;
const MAX_HEIGHT = 176;

/** The text box for messages to the agent, with the images that they refer to. */
export function AgentComposer({
  onSend,
  onStop,
  disabled = false,
  placeholder,
  isLoading = false,
}: AgentComposerProps) {
  const { chat: texts } = useLanguage().t.agent;
  const draft = useDraft();
  const field = useRef<HTMLTextAreaElement>(null);
  // A ref is enough because only the handlers read it. It also covers a click on the button in the
  // middle of a word, which the key events can't tell.
  const isComposing = useRef(false);
  const isLocked = disabled || isLoading;
  const materialGroups = useAgentStore((state) => state.materialGroups);
  const images = useMemo(() => listConversationImages(materialGroups), [materialGroups]);
  useFittingHeight(field, draft.text);
  useComposerRequests(draft, isLocked, field);
  // A disabled field can't hold the focus, so this runs again on unlocking, and also after the
  // references have changed.
  useEffect(() => {
    if (!isLocked) focusIfNothingFocused(field.current);
  }, [isLocked, draft.references]);

  // Enter and the button both end up here, so the lock and the composition are checked for both.
  const send = () => {
    if (!isLocked && !isComposing.current) void draft.send(onSend);
  };
  const press = (event: KeyboardEvent) => {
    // Shift+Enter keeps its default and starts a new line.
    if (event.key !== 'Enter' || event.shiftKey) return;
    // While an input method is composing, Enter only confirms the word.
    if (event.nativeEvent.isComposing || event.keyCode === 229 || isComposing.current) return;
    // Otherwise, Enter would also add a line break to the text.
    event.preventDefault();
    send();
  };
  const click = () => {
    if (!isLoading) return send();
    draft.allowNextMessage();
    onStop?.();
  };
  return (
    <div className="[&>div]:rounded-float">
      <ReferenceChips draft={draft} images={images} disabled={isLocked} />
      <TextBox
        ref={field}
        aria-label={texts.placeholder}
        placeholder={placeholder ?? texts.placeholder}
        value={draft.text}
        maxLength={MAX_LENGTH}
        disabled={isLocked}
        onChange={({ target }) => draft.setText(target.value)}
        onKeyDown={press}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={() => {
          isComposing.current = false;
        }}
        className="px-3.5 pt-3 text-body"
        footer={
          <>
            <ReferencePicker
              draft={draft}
              images={images}
              disabled={isLocked}
              onPicked={() => field.current?.focus()}
            />
            <span className="min-w-0 flex-1 truncate text-fg-faint text-meta max-sm:invisible">
              {!isLocked && texts.keyboardHint}
            </span>
            <IconButton
              size="lg"
              variant={isLoading ? 'secondary' : 'tonal'}
              className="rounded-full"
              icon={isLoading ? <Square className="size-3! fill-current" /> : <ArrowUp />}
              label={isLoading ? texts.stop : texts.send}
              hasCooldown // a double click on "Send" would otherwise press "Stop"
              disabled={isLoading ? !onStop : disabled || !draft.text.trim()}
              onClick={click}
            />
          </>
        }
      />
    </div>
  );
}

/** Grows the field with its text up to MAX_HEIGHT, from where on it scrolls. */
function useFittingHeight(field: React.RefObject<HTMLTextAreaElement | null>, text: string): void {
  // A layout effect runs before the browser paints, so the collapsed height below is never
  // visible.
  useLayoutEffect(() => {
    const element = field.current;
    if (!element) return;
    // `scrollHeight` is never less than the visible height of the element. Without this reset, the
    // field would grow but not shrink when text is deleted.
    element.style.height = '0';
    // A content height of 50 gives 80, and 120 stays 120. With 300 the field stops at 176 and, as
    // 300 is more than that, gets a scroll bar.
    const height = Math.min(MAX_HEIGHT, Math.max(MIN_HEIGHT, element.scrollHeight));
    element.style.height = `${height}px`;
    element.style.overflowY = element.scrollHeight > height ? 'auto' : 'hidden';
  }, [field, text]);
}

/** Handles requests to refer to an image or to insert a prompt. */
function useComposerRequests(draft: Draft, isLocked: boolean, field: React.RefObject<HTMLTextAreaElement | null>) {
  const request = useAgentStore((state) => state.composerRequest);
  const applyRequest = useStableCallback(({ imageId, prompt = '' }: NonNullable<typeof request>) => {
    // A prompt alone only fills an empty draft, so text that the user has typed is kept. A prompt
    // with an image replaces the draft, and an image alone is added to it.
    if (!imageId) draft.setText(draft.text || prompt);
    else if (prompt) draft.replace(prompt, [imageId]);
    else draft.addReference(imageId);
    // The request has to go once it is applied, or the effect below would apply it again after the
    // next unlocking.
    useAgentStore.getState().clearComposerRequest();
    field.current?.focus();
  });
  // A request that arrives while the composer is locked stays in the store. `isLocked` is a
  // dependency so that unlocking applies it.
  useEffect(() => {
    if (request && !isLocked) applyRequest(request);
  }, [request, isLocked, applyRequest]);
}
