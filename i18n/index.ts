export type { UiDictionary } from './dictionaries/ui-dictionary';
export { type ExportTexts, useExportTexts } from './export-texts';
export { fillPlaceholders } from './fill-placeholders';
export { useLabelTexts } from './label-texts';
export { type LanguageCode, SUPPORTED_LANGUAGES } from './languages';
export { useMaterialTexts } from './material-texts';
export { useSessionTexts } from './session-texts';
export { useLanguage } from './use-language';
export { WORK_NOT_STORED } from './work-not-stored';
