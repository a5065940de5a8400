import { useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { ColorPicker, type ColorPickerProps } from './ColorPicker';

afterEach(() => void vi.unstubAllGlobals());

async function show(start: string, props: Partial<ColorPickerProps> = {}) {
  const colors: string[] = [];
  function StatefulPicker() {
    const [value, setValue] = useState(start);
    const change = (color: string) => {
      colors.push(color);
      setValue(color);
    };
    return (
      <div className="w-64">
        <ColorPicker mode="inline" value={value} onChange={change} {...props} />
      </div>
    );
  }
  const screen = await render(<StatefulPicker />, { wrapper: TestLanguage });
  const pad = screen.container.querySelector('[data-color-pad]');
  return {
    screen,
    colors,
    hue: screen.getByRole('slider', { name: 'Hue' }),
    alpha: screen.getByRole('spinbutton', { name: 'Alpha' }),
    code: screen.getByRole('textbox', { name: 'Color Code' }),
    /** Presses the pad at a part of its width and height. */
    press: (x: number, y: number) => {
      const { left, top, width, height } = pad?.getBoundingClientRect() ?? new DOMRect();
      const point = { clientX: left + width * x, clientY: top + height * y };
      pad?.dispatchEvent(new PointerEvent('pointerdown', { ...point, bubbles: true, cancelable: true }));
      return {
        move: (toX: number, toY: number) => {
          const to = { clientX: left + width * toX, clientY: top + height * toY };
          window.dispatchEvent(new PointerEvent('pointermove', to));
        },
        release: () => window.dispatchEvent(new PointerEvent('pointerup', point)),
      };
    },
  };
}

test('a pick makes a transparent colour opaque, but the hue slider does not', async () => {
  const { hue, colors, press, code } = await show('#00000000');
  await hue.click();
  await userEvent.keyboard('{ArrowRight}');
  expect(new Set(colors)).toEqual(new Set(['#00000000']));
  press(1, 0.5).release();
  expect(colors.at(-1)).toMatch(/^#[\dA-F]{6}FF$/);
  await expect.element(code).toHaveValue(colors.at(-1));
});

test('a drag keeps its hue through grey and black, even outside the pad', async () => {
  const { colors, press, hue } = await show('#FF8000FF');
  const drag = press(1, 0.5);
  drag.move(0.5, 0.999);
  drag.move(-3, 2);
  drag.move(0, 0.5);
  await expect.element(hue).toHaveAttribute('aria-valuenow', expect.stringMatching(/^30/));
  drag.move(1, 0.5);
  drag.release();
  drag.move(0, 0);
  expect(colors).toEqual(['#FF8000FF', '#000000FF', '#000000FF', '#808080FF', '#FF8000FF']);
});

test('a hue chosen for a grey is used by the next pick', async () => {
  const { colors, press, hue } = await show('#FF0000FF');
  press(0, 0.5).release();
  await hue.click({ position: { x: 6, y: 6 } });
  await userEvent.keyboard('{End}{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}');
  expect(colors.at(-1)).toBe('#808080FF');
  press(1, 0.5).release();
  expect(colors.at(-1)).toBe('#FF00FFFF');
});

test('the hue slider stays at its right end, which is red like the left one', async () => {
  const { colors, hue } = await show('#FF0022FF');
  hue.element().focus();
  await userEvent.keyboard('{End}');
  expect(colors).toEqual(['#FF0000FF']);
  await expect.element(hue).toHaveAttribute('aria-valuenow', '360');
});

test('typed colours are applied after a pause, and stay as typed until the field is left', async () => {
  const { colors, code, screen } = await show('#11223380');
  await screen.getByRole('radio', { name: 'RGB' }).click();
  await expect.element(code).toHaveValue('rgba(17, 34, 51, 0.50)');
  await code.fill('rgb(0, 128, 255)');
  expect(colors).toEqual([]);
  await expect.poll(() => colors).toEqual(['#0080FF80']);
  await expect.element(code).toHaveValue('rgb(0, 128, 255)');
  await userEvent.tab();
  await expect.element(code).toHaveValue('rgba(0, 128, 255, 0.50)');
});

test('a pick applies the typed colour first and ends the typing, so that the undo key reverts the pick', async () => {
  const { code, press, colors } = await show('#FF8000FF');
  await code.fill('#0080FFFF');
  press(0, 0).release(); // like a drag by touch, which never moves the focus
  expect(document.activeElement).toBe(document.body);
  expect(colors).toEqual(['#0080FFFF', '#FFFFFFFF']);
  await expect.element(code).toHaveValue('#FFFFFFFF');
});

test.each([
  ['38bdf8', '#38BDF8FF'],
  ['#F0a', '#FF00AAFF'],
  ['11223344', '#11223344'],
  ['＃３８ｂｄｆ８', '#38BDF8FF'],
  ['#38bdf8;', '#38BDF8FF'],
  ['##38bdf8', '#38BDF8FF'],
  ['56, 189, 248', '#38BDF880'],
  ['RGB 56/189/248', '#38BDF880'],
  ['rgb(56 189 248)', '#38BDF880'],
])('the typed colour %s is read as %s', async (typed, color) => {
  const { colors, code } = await show('#00000080');
  await code.fill(typed);
  await userEvent.tab();
  expect(colors).toEqual([color]);
  await expect.element(code).toHaveValue(color);
});

test('invalid text is marked and discarded, and focusing the field changes nothing', async () => {
  const { colors, code, screen } = await show('#11223381');
  await code.fill('blue');
  await expect.element(code).toHaveAttribute('aria-invalid', 'true');
  await code.fill('rgb(1, 2, 3)');
  await expect.element(code).not.toHaveAttribute('aria-invalid');
  await expect.poll(() => colors.splice(0)).toEqual(['#01020382']);
  await code.fill('blue');
  await userEvent.tab();
  await expect.element(code).toHaveValue('#01020382');
  await expect.element(code).not.toHaveAttribute('aria-invalid');
  await screen.getByRole('radio', { name: 'HSL' }).click();
  await code.click();
  await userEvent.tab();
  expect(colors).toEqual([]);
});

test.each(['null', '""', '"#12"'])('an invalid colour such as %s counts as black', async (value) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { colors, alpha } = await show(JSON.parse(value));
  await alpha.fill('50');
  expect(colors).toEqual(['#00000080']);
});

test('the alpha field clamps, and without alpha controls the alpha stays', async () => {
  const { colors, alpha, screen } = await show('#11223380');
  await alpha.fill('250');
  await alpha.fill('x');
  expect(colors).toEqual(['#112233FF', '#11223300']);
  await screen.unmount();

  const plain = await show('#11223380', { showAlpha: false });
  await expect.element(plain.alpha).not.toBeInTheDocument();
  plain.press(0, 0).release();
  expect(plain.colors).toEqual(['#FFFFFF80']);
});

test('typing a colour or picking one from the screen makes a transparent colour opaque', async () => {
  const sRGBHex = '#e4002b';
  vi.stubGlobal(
    'EyeDropper',
    class {
      open = async () => ({ sRGBHex });
    },
  );
  const typed = await show('#00000000');
  await typed.code.fill('rgb(228, 0, 43)');
  await userEvent.tab();
  expect(typed.colors).toEqual(['#E4002BFF']);
  await typed.screen.unmount();

  const { screen, colors } = await show('#00000000');
  await screen.getByRole('button', { name: 'Pick color from screen' }).click();
  await expect.poll(() => colors).toEqual(['#E4002BFF']);
});

test('picks from the screen where the platform supports it', async () => {
  vi.stubGlobal('EyeDropper', undefined);
  const without = await show('#11223380');
  const button = { name: 'Pick color from screen' };
  await expect.element(without.screen.getByRole('button', button)).not.toBeInTheDocument();
  await without.screen.unmount();

  const open = vi.fn().mockResolvedValueOnce({ sRGBHex: '#abcdef' }).mockRejectedValueOnce(new Error('canceled'));
  vi.stubGlobal(
    'EyeDropper',
    class {
      open = open;
    },
  );
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const { screen, colors } = await show('#11223380');
  await screen.getByRole('button', button).click();
  await screen.getByRole('button', button).click();
  await expect.poll(() => log.mock.calls).toEqual([['Eye dropper cancelled']]);
  expect(colors).toEqual(['#ABCDEF80']);
});

test('the button shows the colour in the chosen format, and opens the picker', async () => {
  const { screen } = await show('#FF000080', { mode: 'popover', label: 'Shadow Color' });
  const button = screen.getByRole('button', { name: /Shadow Color/ });
  await expect.element(button).toHaveTextContent('#FF00008050%');
  await button.click();
  await screen.getByRole('radio', { name: 'HSL' }).click();
  await expect.element(button).toHaveTextContent('hsla(0, 100%, 50%, 0.50)50%');
});
