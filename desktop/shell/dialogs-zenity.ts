// Dialogs through `zenity`, which most GTK desktops have.
import { type DialogBackend, type FileDialog, filterPatterns, type MessageDialog } from './dialog-backend';
import { dialogEnvironment } from './dialog-environment';
import { X11 } from './engine/x11';
import type { ProgramResult, RunProgram } from './run-program';
import type { FileFilter } from './types';

/** Separates paths. It is a control character because file names can contain any printable one. */
const SEPARATOR = '\x1f';

const ICONS = {
  info: 'dialog-information',
  warning: 'dialog-warning',
  error: 'dialog-error',
  question: 'dialog-question',
} as const;

const parentFlags = (parent: number | null) => (parent === null ? [] : ['--modal', `--attach=${parent}`]);

function fileFlags({ kind, title, folder, fileName, filters, multiple, parent }: FileDialog): readonly string[] {
  const patterns = (filter: FileFilter) => `${filter.name.replaceAll('|', ' ')} | ${filterPatterns(filter).join(' ')}`;
  return [
    '--file-selection',
    `--title=${title}`,
    `--filename=${folder.replace(/\/*$/, '/')}${kind === 'save' ? fileName : ''}`,
    `--separator=${SEPARATOR}`,
    ...(kind === 'folder' ? ['--directory'] : filters.map((filter) => `--file-filter=${patterns(filter)}`)),
    ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
    ...(kind === 'open' && multiple ? ['--multiple'] : []),
    ...parentFlags(parent),
  ];
}

/** `zenity` reads texts as markup in which a backslash starts an escape sequence. */
const escapeMarkup = (text: string) =>
  text.replaceAll('\\', '\\\\').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** In button labels an underscore marks the shortcut letter. */
const escapeLabel = (text: string) => text.replaceAll('_', '__');

function messageFlags(dialog: MessageDialog, confirm: number, extra: readonly number[]): readonly string[] {
  const { type, title, message, detail, buttons, defaultButton, cancelButton, parent } = dialog;
  const isNotice = buttons.length === 1;
  const buttonLabel = (index: number) => escapeLabel(buttons[index] ?? '');
  return [
    isNotice ? '--info' : '--question',
    `--icon-name=${ICONS[type]}`,
    `--title=${title}`,
    `--text=${detail ? `<b>${escapeMarkup(message)}</b>\n\n${escapeMarkup(detail)}` : escapeMarkup(message)}`,
    `--ok-label=${buttonLabel(confirm)}`,
    ...(isNotice ? [] : [`--cancel-label=${buttonLabel(cancelButton)}`]),
    ...(!isNotice && defaultButton === cancelButton ? ['--default-cancel'] : []),
    ...extra.map((index) => `--extra-button=${buttonLabel(index)}`),
    ...parentFlags(parent),
  ];
}

/** `zenity` exits with 1 both when the user cancels and when there is no screen. */
const wasShown = (result: ProgramResult | null): result is ProgramResult =>
  (result?.exitCode === 0 || result?.exitCode === 1) && !result.errors.includes('cannot open display');

/** Attaches dialogs to their window through X11: `--attach` works only for messages, and since version 4 not at all. */
async function show(run: RunProgram, flags: readonly string[], dialog: FileDialog | MessageDialog) {
  const { parent, signal } = dialog;
  const env = await dialogEnvironment(dialog);
  const x11 = parent === null ? null : await X11.connect();
  const attach = async (processId: number) => {
    const window = await x11?.awaitWindow(processId, 'zenity');
    if (window && parent !== null) await x11?.setParent(window, parent);
  };
  const onStart = (processId: number) => void attach(processId).catch(() => {}); // the dialog has just closed
  return run('zenity', flags, { env, signal, onStart }).finally(() => x11?.disconnect());
}

export const zenityDialogs = (run: RunProgram): DialogBackend => ({
  async chooseFiles(dialog) {
    const result = await show(run, fileFlags(dialog), dialog);
    if (!wasShown(result)) return null;
    return result.exitCode === 0 ? result.output.replace(/\n$/, '').split(SEPARATOR) : [];
  },

  async showMessage(dialog) {
    const { buttons, defaultButton, cancelButton } = dialog;
    const others = buttons.map((_, index) => index).filter((index) => index !== cancelButton);
    const confirm = defaultButton === cancelButton ? (others[0] ?? cancelButton) : defaultButton;
    const extra = others.filter((index) => index !== confirm);
    const result = await show(run, messageFlags(dialog, confirm, extra), dialog);
    if (!wasShown(result)) return null;
    if (result.exitCode === 0) return confirm;
    const pressed = result.output.replace(/\n$/, '');
    return extra.find((index) => escapeLabel(buttons[index] ?? '') === pressed) ?? cancelButton;
  },
});
