import { useEffect } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { getSessionUserId, useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useEditorAccount } from './use-editor-account';

test("the page's first requests belong to the user whose session a website has sent along", async () => {
  useSessionStore.getState().reset();
  const senders: (string | null)[] = [];
  const Results = () => {
    useEffect(() => void senders.push(getSessionUserId()), []);
    return null;
  };
  const Editor = () => {
    useEditorAccount(sampleSession('ada'));
    return <Results />;
  };
  await render(<Editor />);
  expect(senders).toEqual(['ada']);
});
