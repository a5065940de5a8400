import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { IconSetGenerationPlan } from '@/client/iconset/generation-plan';
import type { IconSetGeneration } from '@/client/iconset/use-icon-set-generation-runner';
import { createWorkspaceSession } from '@/client/iconset/workspace/session';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { GeneratorForm } from './GeneratorForm';
import { useSetGenerator } from './use-set-generator';

const doNothing = () => {};
const session = createWorkspaceSession('user_1');

function Form({ plan }: { readonly plan: IconSetGenerationPlan | null }) {
  const runner: IconSetGeneration = {
    plan,
    running: false,
    error: null,
    lastQueued: null,
    run: async () => {},
    stop: doNothing,
    discard: doNothing,
  };
  const generator = useSetGenerator(session, runner, { onSignIn: doNothing, onCredits: doNothing });
  return (
    <GeneratorForm
      {...generator}
      onChange={generator.changeBrief}
      onNew={generator.beginNewSet}
      isLocked={plan !== null}
      isRunning={false}
      userId="user_1"
      onSignIn={doNothing}
    >
      {null}
    </GeneratorForm>
  );
}

test('an earlier set that can be resumed shows its own description, and keeps the one being typed', async () => {
  const plan: IconSetGenerationPlan = {
    id: 'set_1',
    spec: { version: 1, name: 'Garden', icons: ['Tree', 'Rake'], appearance: 'monochrome', outputFormat: 'svg' },
    description: 'Thin lines',
    model: 'recraft-v4.1-svg',
    cost: 225,
    offset: 1,
    requestId: 'set_1',
    pendingRequest: false,
  };
  const { rerender } = await render(<Form plan={null} />, { wrapper: TestLanguage });
  const name = page.getByLabelText('Set name');
  const icon = page.getByLabelText('Add an icon…');
  await name.fill('Kitchen');
  await icon.click();
  await userEvent.keyboard('Kett');

  await rerender(<Form plan={plan} />);
  await expect.element(name).toHaveValue('Garden');
  await expect.element(icon).not.toHaveFocus();
  await rerender(<Form plan={null} />);
  await expect.element(name).toHaveValue('Kitchen');
  await expect.element(icon).toHaveValue('Kett');
});

test('asks for an update when the service has replaced all models that this version can use', async () => {
  await render(<Form plan={null} />, { wrapper: TestLanguage });
  await expect.element(page.getByRole('button', { name: 'Generation model' })).toBeVisible();
  session.store.setState({ models: [] });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Update required');
});
