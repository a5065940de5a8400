import type { LanguageCode } from './languages';

/** The reason for staying on a page that would otherwise have lost the editor's unsaved work. */
export const WORK_NOT_STORED: Readonly<Record<LanguageCode, string>> = {
  en: 'Your work could not be saved.',
  zh: '无法保存你的工作内容。',
  ko: '작업 내용을 저장하지 못했습니다.',
  ja: '作業内容を保存できませんでした。',
};
