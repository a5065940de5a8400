// Texts of the icon-set screens. They are separate from the page dictionaries because only these screens and the agent
// load them, in all languages at once.
import type { LanguageCode } from '../languages';
import { en } from './en';
import { ja } from './ja';
import { ko } from './ko';
import type { IconSetTextKey, IconSetTexts } from './texts';
import { zh } from './zh';

export { ICONSET_EXAMPLE_PROMPTS } from './example-prompts';
export { ICONSET_OUTPUT_TEXTS, type IconSetOutputTexts } from './output-texts';
export { ICONSET_PROBLEM_TEXTS, type IconSetProblemTexts } from './problem-texts';
export type { IconSetTextKey, IconSetTexts } from './texts';

export const ICONSET_TEXTS: Readonly<Record<LanguageCode, IconSetTexts>> = { en, zh, ja, ko };

const TOOL_LABELS: ReadonlyMap<string, IconSetTextKey> = new Map([
  ['iconset_list', 'library'],
  ['iconset_inspect', 'preview'],
  ['iconset_open', 'open'],
  ['iconset_generate', 'generate'],
  ['iconset_generation_status', 'generating'],
  ['iconset_rename', 'quickRename'],
  ['iconset_edit_item', 'icons'],
  ['iconset_regenerate_item', 'regenerate'],
  ['iconset_groups', 'moveToGroup'],
  ['iconset_export', 'exportPanel'],
  ['iconset_delete', 'remove'],
]);

/** The label of a tool call in the agent's chat, or undefined for a tool without one. */
export function getIconSetToolLabel(toolName: string, language: LanguageCode): string | undefined {
  const key = TOOL_LABELS.get(toolName);
  return key && ICONSET_TEXTS[language][key];
}
