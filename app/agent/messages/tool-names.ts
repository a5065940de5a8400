import type { LanguageCode } from '@/i18n';
import { getIconSetToolLabel } from '@/i18n/icon-set';

/** Turns "web_search" into "Web Search". */
const humanize = (name: string): string =>
  name.replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase());

export const getToolName = (name: string, language: LanguageCode): string =>
  getIconSetToolLabel(name, language) ?? humanize(name);

export const describeStartingTool = (name: string, language: LanguageCode): string =>
  getIconSetToolLabel(name, language) ?? `Using: ${humanize(name)}...`;
