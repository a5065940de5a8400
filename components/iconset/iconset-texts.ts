import type { LanguageCode } from '@/i18n';

/** The words of the icon-set screens. So far they are the two that name the editor's workspaces. */
interface IconSetTexts {
  readonly appIcon: string;
  readonly mode: string;
}

export const ICONSET_TEXTS: Readonly<Record<LanguageCode, IconSetTexts>> = {
  en: { appIcon: 'App icon', mode: 'Iconset' },
  zh: { appIcon: '应用图标', mode: '图标集' },
  ja: { appIcon: 'アプリアイコン', mode: 'アイコンセット' },
  ko: { appIcon: '앱 아이콘', mode: '아이콘 세트' },
};
