import { useEffect, useState } from 'react';
import { DesktopPaymentReturnHandler } from '@/app/desktop/DesktopPaymentReturnHandler';
import { saveSignOutNotice, useAuthRevocation, useDesktopDocument } from '@/app/desktop/shell-services';
import { AIWebSocketProvider } from '@/client/ai/AIWebSocketProvider';
import {
  CreditsSuccessDialogMount,
  isAgentModeEnabled,
  ShellStoreLoader,
  SubscriptionLoader,
} from '@/components/account';
import { LeaveConfirmation } from '@/components/editor';
import { DesktopMcpBridge } from '@/components/mcp';
import { Button } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { openEditor, useEditorWorkGuard } from './header/open-editor';
import { AgentLayout, type AgentLayoutProps } from './page/AgentLayout';
import { type AgentStart, AgentStarter } from './page/start-agent';
import { WaitingText } from './waiting';

/** The editor restores its unsaved work, so the user isn't asked about it. */
const leave = () => void openEditor({});

/** The page on which signed-in users make icons by chatting with an agent. */
export function AgentPage() {
  const [start, setStart] = useState<AgentStart>({ phase: 'loading' });
  const [starter] = useState(() => new AgentStarter(setStart, leave));
  const isEnabled = isAgentModeEnabled('desktop');
  useDesktopDocument();
  useAuthRevocation(saveSignOutNotice);
  useEditorWorkGuard();
  useEffect(() => {
    if (!isEnabled) return leave();
    starter.open();
    return () => starter.close();
  }, [isEnabled, starter]);

  if (!isEnabled) return null;
  if (start.phase === 'loading') {
    return (
      <main className="fixed inset-0 flex items-center justify-center">
        <WaitingText className="text-body">Starting Agent...</WaitingText>
      </main>
    );
  }
  if (start.phase === 'error') return <AgentUnavailable message={start.message} onRetry={() => starter.start()} />;
  return (
    <AIWebSocketProvider>
      <DesktopMcpBridge syncEditorState={false} />
      <SubscriptionLoader />
      <ShellStoreLoader />
      <DesktopPaymentReturnHandler />
      <AgentSessionView session={start.session} agentAuthToken={start.agentAuthToken} />
      <CreditsSuccessDialogMount />
      <LeaveConfirmation />
    </AIWebSocketProvider>
  );
}

/** Keyed by user, so that no state is left when the user changes. */
const AgentSessionView = (props: AgentLayoutProps) => (
  <AgentLayout key={props.session?.user.id ?? 'guest'} {...props} />
);

interface AgentUnavailableProps {
  readonly message: string;
  readonly onRetry: () => void;
}

function AgentUnavailable({ message, onRetry }: AgentUnavailableProps) {
  const { chat, header } = useLanguage().t.agent;
  return (
    <main className="fixed inset-0 flex flex-col items-center justify-center gap-1 p-8 text-center">
      <h1 className="font-semibold text-fg text-title">Agent unavailable</h1>
      <p role="alert" className="max-w-110 select-text text-body text-fg-muted">
        {message}
      </p>
      <div className="mt-4 flex gap-2">
        <Button size="lg" onClick={() => openEditor({})}>
          {header.editor}
        </Button>
        <Button size="lg" variant="primary" onClick={onRetry}>
          {chat.retry}
        </Button>
      </div>
    </main>
  );
}
