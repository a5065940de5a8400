// Dialogs through `kdialog`, the program of KDE.
import { type DialogBackend, type FileDialog, filterPatterns, type MessageDialog } from './dialog-backend';
import { dialogEnvironment } from './dialog-environment';
import type { ProgramResult, RunProgram } from './run-program';

const FILE_DIALOGS = {
  open: '--getopenfilename',
  save: '--getsavefilename',
  folder: '--getexistingdirectory',
} as const;

const parentFlags = (parent: number | null) => (parent === null ? [] : ['--attach', String(parent)]);

function fileFlags({ kind, title, folder, fileName, filters, multiple, parent }: FileDialog): readonly string[] {
  const patterns = filters.map((filter) => `${filter.name} (${filterPatterns(filter).join(' ')})`);
  return [
    '--title',
    title,
    ...parentFlags(parent),
    ...(kind === 'open' && multiple ? ['--multiple', '--separate-output'] : []),
    FILE_DIALOGS[kind],
    kind === 'save' && fileName ? `${folder.replace(/\/*$/, '/')}${fileName}` : folder,
    ...(kind !== 'folder' && patterns.length > 0 ? [patterns.join('\n')] : []),
  ];
}

/** `kdialog` reads texts as HTML in which a backslash starts an escape sequence. */
const escapeHtml = (text: string) =>
  text
    .replaceAll('\\', '\\\\')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\n', '<br>');

/** In button labels an ampersand marks the shortcut letter. */
const escapeLabel = (text = '') => text.replaceAll('&', '&&');

/** Returns the buttons in the order of their exit codes. */
function orderButtons({ buttons, defaultButton, cancelButton }: MessageDialog): readonly number[] {
  const others = buttons.map((_, index) => index).filter((index) => index !== cancelButton);
  return [...others.sort((a, b) => Number(b === defaultButton) - Number(a === defaultButton)), cancelButton];
}

function messageFlags(dialog: MessageDialog, order: readonly number[]): readonly string[] {
  const { type, title, message, detail, buttons, parent } = dialog;
  const text = detail
    ? `<b>${escapeHtml(message)}</b><br><br>${escapeHtml(detail)}`
    : `<span>${escapeHtml(message)}</span>`;
  const warning = type === 'warning' || type === 'error' ? 'warning' : '';
  const [first, second, third] = order.map((index) => escapeLabel(buttons[index]));
  const common = ['--title', title, ...parentFlags(parent)];
  if (second === undefined) {
    return [
      ...common,
      '--ok-label',
      first ?? '',
      type === 'error' ? '--error' : warning ? '--sorry' : '--msgbox',
      text,
    ];
  }
  const labels = ['--yes-label', first ?? '', '--no-label', second];
  if (third === undefined) return [...common, ...labels, `--${warning}yesno`, text];
  return [...common, ...labels, '--cancel-label', third, `--${warning}yesnocancel`, text];
}

/** `kdialog` exits with 0, 1 or 2 after a dialog, and aborts when there is no screen. */
const wasShown = (result: ProgramResult | null): result is ProgramResult =>
  result?.exitCode === 0 || result?.exitCode === 1 || result?.exitCode === 2;

export const kdialogDialogs = (run: RunProgram): DialogBackend => ({
  async chooseFiles(dialog) {
    const env = await dialogEnvironment(dialog);
    const result = await run('kdialog', fileFlags(dialog), { env, signal: dialog.signal });
    if (!wasShown(result)) return null;
    return result.exitCode === 0 ? result.output.replace(/\n$/, '').split('\n') : [];
  },

  async showMessage(dialog) {
    if (dialog.buttons.length > 3) return null;
    const order = orderButtons(dialog);
    const env = await dialogEnvironment(dialog);
    const result = await run('kdialog', messageFlags(dialog, order), { env, signal: dialog.signal });
    return wasShown(result) ? (order[result.exitCode ?? 0] ?? dialog.cancelButton) : null;
  },
});
