// What goes wrong with the user's images, and where their list ends. Few screens need these words.
import type { LanguageCode } from './languages';
import { useLanguage } from './use-language';

interface MaterialTexts {
  readonly noMore: string;
  readonly deleteFailed: string;
  readonly importFailed: string;
}

const MATERIAL_TEXTS: Readonly<Record<LanguageCode, MaterialTexts>> = {
  en: { noMore: 'No more materials', deleteFailed: 'Failed to delete', importFailed: 'Failed to import images' },
  zh: { noMore: '没有更多素材', deleteFailed: '删除失败', importFailed: '导入图片失败' },
  ko: {
    noMore: '더 이상 에셋이 없습니다',
    deleteFailed: '삭제하지 못했습니다',
    importFailed: '이미지를 가져오지 못했습니다',
  },
  ja: {
    noMore: 'これ以上素材はありません',
    deleteFailed: '削除できませんでした',
    importFailed: '画像を読み込めませんでした',
  },
};

export const useMaterialTexts = (): MaterialTexts => MATERIAL_TEXTS[useLanguage().language];
