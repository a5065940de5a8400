/*
 * Offers prompts to start a conversation with. The workspace in the store selects the content: for
 * icon sets, a title of their own and the fixed examples of the language, otherwise the general
 * title, a description and a random pick. A click only passes the prompt's text to `onQuickStart`,
 * so sending it is up to the parent.
 */
import { useMemo } from 'react';
import { Logo } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { ICONSET_EXAMPLE_PROMPTS, ICONSET_TEXTS } from '@/i18n/icon-set';
import { useAgentStore } from '@/stores/agent';
import { pickRandomPrompts } from './quick-prompts';

export interface AgentEmptyStateProps {
  readonly onQuickStart: (text: string) => void;
  readonly disabled: boolean;
}

/** Shown before the first message of a conversation. */
export function AgentEmptyState({ onQuickStart, disabled }: AgentEmptyStateProps) {
  const { language, t } = useLanguage();
  const { title, description, tryThese } = t.agent.chat.emptyState;
  const isIconSet = useAgentStore((state) => state.workspace === 'iconset');
  // Without the memo, each render could pick other prompts, for example when `disabled` changes,
  // and the buttons would change under the pointer. A new pick is made only when the language or
  // the kind of workspace changes.
  const prompts = useMemo(
    () => (isIconSet ? ICONSET_EXAMPLE_PROMPTS[language] : pickRandomPrompts(language)),
    [isIconSet, language],
  );
  return (
    <div data-testid="agent-chat-empty" className="mx-auto flex max-w-100 flex-col items-center pt-[8vh] text-center">
      <Logo className="size-10 rounded-card" />
      <h2 className="mt-4 font-semibold text-fg text-title">{isIconSet ? ICONSET_TEXTS[language].mode : title}</h2>
      {!isIconSet && <p className="mt-1 text-pretty text-body text-fg-muted">{description}</p>}
      <p className="mt-6 mb-2 w-full text-left text-fg-muted text-ui">{tryThese}</p>
      <div className="flex w-full flex-col gap-2">
        {prompts.map((prompt) => (
          <button
            key={prompt}
            type="button"
            disabled={disabled}
            onClick={() => onQuickStart(prompt)}
            className="min-h-9 w-full rounded-control bg-control px-3 py-2 text-left font-medium text-fg text-ui transition-colors hover:bg-control-hover active:bg-control-press disabled:pointer-events-none disabled:opacity-50"
          >
            {prompt}
          </button>
        ))}
      </div>
    </div>
  );
}
