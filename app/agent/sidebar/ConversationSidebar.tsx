import { Plus, X } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { Button, IconButton, Notice, PanelHeader, Spinner } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { useAgentStore } from '@/stores/agent';
import { matchesMedia, NARROW_WINDOW } from '../use-media-query';
import { ConversationRow } from './ConversationRow';
import { type ConversationActions, useConversations } from './use-conversations';

export interface ConversationSidebarProps {
  readonly userId: string;
  readonly isOpen: boolean;
  readonly onClose: () => void;
  /** Set when the list couldn't be loaded. */
  readonly listError: boolean;
  readonly onRetryList: () => void;
}

export function ConversationSidebar({ userId, isOpen, onClose, listError, onRetryList }: ConversationSidebarProps) {
  const { t } = useLanguage();
  const { header, errors } = t.agent;
  const closeIfCovering = () => {
    if (matchesMedia(NARROW_WINDOW)) onClose();
  };
  const actions = useConversations(userId, errors.loadFailed, closeIfCovering);
  return (
    <>
      {isOpen && (
        <button
          type="button"
          tabIndex={-1}
          aria-hidden="true"
          className="absolute inset-0 z-(--z-drawer) cursor-default bg-scrim lg:hidden"
          onClick={onClose}
        />
      )}
      <nav
        aria-label={header.conversations}
        inert={!isOpen}
        className={cn(
          'flex shrink-0 flex-col overflow-hidden bg-panel max-lg:absolute max-lg:inset-y-0 max-lg:left-0 max-lg:z-(--z-drawer)',
          isOpen ? 'w-72 border-line border-r' : 'w-0',
        )}
      >
        <PanelHeader title={header.conversations}>
          <IconButton
            icon={<Plus />}
            label={header.newConversation}
            disabled={actions.isBusy}
            onClick={({ currentTarget }) => {
              currentTarget.blur(); // leaves the focus to the new text box
              actions.startNew();
            }}
          />
          <IconButton className="lg:hidden" icon={<X />} label={t.common.close} onClick={onClose} />
        </PanelHeader>
        <FailureNotice actions={actions} listError={listError} onRetryList={onRetryList} />
        <ConversationList actions={actions} listError={listError} />
      </nav>
    </>
  );
}

interface FailureNoticeProps extends Pick<ConversationSidebarProps, 'listError' | 'onRetryList'> {
  readonly actions: ConversationActions;
}

function FailureNotice({ actions, listError, onRetryList }: FailureNoticeProps) {
  const { errors, chat } = useLanguage().t.agent;
  const isListLoading = useAgentStore((state) => state.conversationsLoading);
  const { failedId, hasDeletionFailed, isBusy, open } = actions;
  if (!listError && failedId === null && !hasDeletionFailed) return null;
  return (
    <Notice className="mx-2 mb-2 items-center">
      <span className="flex items-center justify-between gap-2">
        {hasDeletionFailed ? errors.deleteFailed : errors.loadFailed}
        {!hasDeletionFailed && (
          <Button
            size="sm"
            variant="ghost"
            className="-my-1 text-destructive hover:text-destructive"
            disabled={isBusy || isListLoading}
            onClick={() => (failedId === null ? onRetryList() : open(failedId))}
          >
            {chat.retry}
          </Button>
        )}
      </span>
    </Notice>
  );
}

function ConversationList({ actions, listError }: Pick<FailureNoticeProps, 'actions' | 'listError'>) {
  const { sidebar, preview } = useLanguage().t.agent;
  const { conversations, conversationsLoading, currentConversationId } = useAgentStore(
    useShallow(({ conversations, conversationsLoading, currentConversationId }) => ({
      conversations,
      conversationsLoading,
      currentConversationId,
    })),
  );
  const isEmpty = conversations.length === 0;
  return (
    <div data-testid="agent-conversation-list" className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
      {conversationsLoading && isEmpty && (
        <div role="status" aria-label={preview.loading} className="flex justify-center py-6 text-fg-muted">
          <Spinner />
        </div>
      )}
      {!conversationsLoading && isEmpty && !listError && (
        <p className="py-6 text-center text-fg-muted">{sidebar.noConversations}</p>
      )}
      {conversations.map((conversation) => (
        <ConversationRow
          key={conversation.id}
          conversation={conversation}
          isSelected={conversation.id === currentConversationId}
          disabled={actions.isBusy}
          onSelect={() => actions.open(conversation.id)}
          onDelete={() => actions.remove(conversation.id)}
        />
      ))}
    </div>
  );
}
