import { useLanguage } from '@/i18n';
import { ICONSET_OUTPUT_TEXTS, ICONSET_TEXTS } from '@/i18n/icon-set';

/** The words of the icon-set screens in the current language. */
export const useIconSetTexts = () => ICONSET_TEXTS[useLanguage().language];

export const useIconSetOutputTexts = () => ICONSET_OUTPUT_TEXTS[useLanguage().language];
