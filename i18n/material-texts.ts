// What goes wrong with the user's images, and where their list ends. Few screens need these words.
import type { LanguageCode } from './languages';
import { useLanguage } from './use-language';

type RefusalReason = 'unknown' | 'damaged' | 'too-large' | 'too-long' | 'no-file' | 'endless';

interface MaterialTexts {
  readonly noMore: string;
  readonly deleteFailed: string;
  readonly importFailed: string;
  /** Above the names of files that are no images, each with its reason. */
  readonly notImported: string;
  readonly refusals: Readonly<Record<RefusalReason, string>>;
}

const MATERIAL_TEXTS: Readonly<Record<LanguageCode, MaterialTexts>> = {
  en: {
    noMore: 'No more materials',
    deleteFailed: 'Failed to delete',
    importFailed: 'Failed to import images',
    notImported: 'These files were not imported',
    refusals: {
      unknown: 'not an image that can be opened',
      damaged: 'damaged or incomplete',
      'too-large': 'more pixels than can be drawn',
      'too-long': 'larger than 200 MB',
      'no-file': 'not a file that can be opened',
      endless: 'too complex to draw',
    },
  },
  zh: {
    noMore: '没有更多素材',
    deleteFailed: '删除失败',
    importFailed: '导入图片失败',
    notImported: '以下文件未导入',
    refusals: {
      unknown: '不是可以打开的图片',
      damaged: '已损坏或不完整',
      'too-large': '像素过多，无法绘制',
      'too-long': '大于 200 MB',
      'no-file': '不是可以打开的文件',
      endless: '过于复杂，无法绘制',
    },
  },
  ko: {
    noMore: '더 이상 에셋이 없습니다',
    deleteFailed: '삭제하지 못했습니다',
    importFailed: '이미지를 가져오지 못했습니다',
    notImported: '다음 파일을 가져오지 않았습니다',
    refusals: {
      unknown: '열 수 있는 이미지가 아닙니다',
      damaged: '손상되었거나 불완전합니다',
      'too-large': '픽셀이 너무 많아 그릴 수 없습니다',
      'too-long': '200MB보다 큽니다',
      'no-file': '열 수 있는 파일이 아닙니다',
      endless: '너무 복잡하여 그릴 수 없습니다',
    },
  },
  ja: {
    noMore: 'これ以上素材はありません',
    deleteFailed: '削除できませんでした',
    importFailed: '画像を読み込めませんでした',
    notImported: '次のファイルは読み込まれませんでした',
    refusals: {
      unknown: '開ける画像ではありません',
      damaged: '破損しているか不完全です',
      'too-large': 'ピクセル数が多すぎて描画できません',
      'too-long': '200 MB を超えています',
      'no-file': '開けるファイルではありません',
      endless: '複雑すぎて描画できません',
    },
  },
};

export const useMaterialTexts = (): MaterialTexts => MATERIAL_TEXTS[useLanguage().language];
