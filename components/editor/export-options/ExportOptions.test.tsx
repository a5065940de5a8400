import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useEditorStore } from '@/stores/editor';
import { ExportOptions, type ExportOptionsProps } from './ExportOptions';

const editor = useEditorStore.getState;
const choices = () => editor().processingOptions.exportOptions;

beforeEach(() => editor().resetEditor());

function Wired(props: Partial<ExportOptionsProps>) {
  const { processingOptions, setProcessingOptions } = useEditorStore();
  return (
    <ExportOptions
      processingOptions={processingOptions}
      onProcessingOptionsChange={setProcessingOptions}
      isOpen={true}
      {...props}
    />
  );
}

test('scales and formats keep the order in which they were chosen, and the last one stays on', async () => {
  const screen = await render(<Wired />, { wrapper: TestLanguage });
  const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
  await press('1x');
  expect(choices().scales).toEqual([1]);
  await press('3x');
  await press('2x');
  await press('1x');
  expect(choices().scales).toEqual([3, 2]);

  await press('PNG');
  expect(choices().formats).toEqual(['png']);
  const quantize = screen.getByRole('switch', { name: 'Quantize' });
  await quantize.click();
  const wasQuantized = choices().pngQuantize;
  await press('WebP');
  await press('PNG');
  await expect.element(quantize).toBeDisabled();
  expect(choices()).toMatchObject({ formats: ['webp'], pngQuantize: wasQuantized });
  await screen.getByRole('switch', { name: 'Sharpen' }).click();
  expect(editor().hasUnsavedChanges).toBe(true);
});

test('the options are only shown while a platform is selected', async () => {
  const screen = await render(<Wired isOpen={false} />, { wrapper: TestLanguage });
  const title = screen.getByText('Export Options');
  await expect.element(title).not.toBeInTheDocument();
  await screen.rerender(<Wired />);
  await expect.element(title).toBeVisible();
  await screen.rerender(<Wired isOpen={false} />);
  await expect.element(title).not.toBeInTheDocument();
});
