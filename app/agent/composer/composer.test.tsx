import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { sampleGroup, sampleImage } from '@/lib/agent/testing/sample-group';
import { useAgentStore } from '@/stores/agent';
import { AgentComposer } from './AgentComposer';

const images = [0, 1, 2, 3, 4].map((index) => sampleImage(`image${index}`));

beforeEach(() => {
  useAgentStore.getState().resetAgent();
  useAgentStore.getState().setMaterialGroups([sampleGroup(images)]);
});

const field = () => page.getByRole('textbox');
const sendButton = () => page.getByRole('button', { name: 'Send' });

test('a rejected message or example prompt is restored, unless the user has written another one', async () => {
  const resolvers: ((isAccepted: boolean) => void)[] = [];
  const onSend = vi.fn(() => new Promise<boolean>((resolve) => resolvers.push(resolve)));
  await render(<AgentComposer onSend={onSend} />, { wrapper: TestLanguage });
  await expect.element(sendButton()).toBeDisabled();
  await field().fill('  A lamp ');
  await userEvent.keyboard('{Enter}');
  expect(onSend).toHaveBeenCalledWith('A lamp', []);
  await expect.element(field()).toHaveValue('');
  resolvers[0]?.(false);
  await expect.element(field()).toHaveValue('  A lamp ');
  await userEvent.keyboard('{Enter}');
  await field().fill('Newer');
  await userEvent.keyboard('{Enter}');
  expect(onSend).toHaveBeenCalledTimes(2);
  resolvers[1]?.(false);
  await expect.element(field()).toHaveValue('Newer');
  useAgentStore.setState({ composerRequest: { prompt: 'An example' } });
  await expect.poll(() => useAgentStore.getState().composerRequest).toBeNull();
  await expect.element(field()).toHaveValue('Newer');
});

test('after a stop the next message is sent, even if the first is still in flight', async () => {
  const onSend = vi.fn(() => new Promise<boolean>(() => {}));
  const composer = (isLoading: boolean) => <AgentComposer onSend={onSend} onStop={() => {}} isLoading={isLoading} />;
  const view = await render(composer(false), { wrapper: TestLanguage });
  await field().fill('A lamp');
  await userEvent.keyboard('{Enter}');
  await view.rerender(composer(true));
  await page.getByRole('button', { name: 'Stop generating' }).click();
  await view.rerender(composer(false));
  await field().fill('A lighthouse');
  await userEvent.keyboard('{Enter}');
  expect(onSend).toHaveBeenLastCalledWith('A lighthouse', []);
});

test('pressing Enter to confirm a word in an input method does not send the message', async () => {
  const onSend = vi.fn(async () => true);
  await render(<AgentComposer onSend={onSend} />, { wrapper: TestLanguage });
  await field().fill('灯塔');
  const element = field().element();
  const press = (more: KeyboardEventInit) =>
    element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...more }));
  press({ isComposing: true });
  press({ keyCode: 229 });
  press({ shiftKey: true });
  expect(onSend).not.toHaveBeenCalled();
  press({});
  expect(onSend).toHaveBeenCalledOnce();
});

test('images requested by the preview are added, up to four, once the agent has finished', async () => {
  const view = await render(<AgentComposer onSend={async () => true} isLoading />, { wrapper: TestLanguage });
  const { requestImageReference } = useAgentStore.getState();
  requestImageReference('image0', 'Upscale it');
  await expect.element(page.getByRole('button', { name: 'Stop generating' })).toBeDisabled();
  await expect.element(field()).toHaveValue('');
  await view.rerender(<AgentComposer onSend={async () => true} />);
  await expect.element(field()).toHaveValue('Upscale it');
  for (const id of ['image1', 'image1', 'image2', 'gone', 'image4']) {
    requestImageReference(id);
    await expect.poll(() => useAgentStore.getState().composerRequest).toBeNull();
  }
  const chips = page.getByRole('listitem');
  await expect
    .poll(() => chips.elements().map(({ textContent }) => textContent))
    .toEqual(['1.0.1', '1.0.2', '1.0.3', 'Referenced image is unavailable in this conversation.']);
  await expect.element(page.getByRole('button', { name: 'Reference image' })).toBeDisabled();
});

test('the text box regains the focus after a response or a removed image, unless the user has moved it elsewhere', async () => {
  const view = await render(<AgentComposer onSend={async () => true} />, { wrapper: TestLanguage });
  await expect.element(field()).toHaveFocus();
  useAgentStore.getState().requestImageReference('image0');
  await page.getByRole('button', { name: 'Remove reference' }).click();
  await expect.element(field()).toHaveFocus();
  const lock = (isLoading: boolean) =>
    view.rerender(
      <>
        <AgentComposer onSend={async () => true} isLoading={isLoading} />
        <button type="button">Elsewhere</button>
      </>,
    );
  const elsewhere = page.getByRole('button', { name: 'Elsewhere' });
  await lock(true);
  await expect.element(field()).not.toHaveFocus();
  await lock(false);
  await expect.element(field()).toHaveFocus();
  await lock(true);
  await elsewhere.click();
  await lock(false);
  await expect.element(elsewhere).toHaveFocus();
});
