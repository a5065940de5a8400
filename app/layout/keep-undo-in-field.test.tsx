import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { NumberField, TextArea } from '@/components/ui';
import { keepUndoInField } from './keep-undo-in-field';

function Fields() {
  const [scale, setScale] = useState(100);
  return (
    <>
      <NumberField label="Scale" value={scale} onValueChange={setScale} />
      <input aria-label="Name" />
      <TextArea aria-label="Prompt" />
    </>
  );
}

test('undo changes only the focused field, whatever was typed in others before and after', async () => {
  const end = keepUndoInField();
  const screen = await render(<Fields />);
  const [scale, name, prompt] = [
    screen.getByRole('spinbutton'),
    screen.getByRole('textbox', { name: 'Name' }),
    screen.getByRole('textbox', { name: 'Prompt' }),
  ];
  await userEvent.click(name);
  await userEvent.keyboard('Ada');
  await userEvent.click(prompt);
  await userEvent.keyboard('fox');
  await userEvent.click(scale);
  await userEvent.keyboard('150');
  await userEvent.click(name);
  await userEvent.keyboard(' L');
  await userEvent.click(prompt);
  for (let press = 0; press < 6; press++) await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(prompt).toHaveValue('');
  await expect.element(name).toHaveValue('Ada L');
  await expect.element(scale).toHaveValue('150');
  end();
});
