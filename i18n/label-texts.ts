// Short labels that many screens use and the dictionaries don't contain.
import type { LanguageCode } from './languages';
import { useLanguage } from './use-language';

interface LabelTexts {
  readonly hue: string;
  readonly colorCode: string;
  readonly pickFromScreen: string;
  readonly zoomIn: string;
  readonly zoomOut: string;
  readonly toggleSidebar: string;
  readonly loadingEditor: string;
  readonly waiting: string;
  /** `{step}` counts from 1. */
  readonly goToStep: string;
  readonly scaleHint: string;
  readonly formatHint: string;
  readonly uploadNewImage: string;
  readonly noResults: string;
  readonly noResultsHint: string;
  readonly remove: string;
  readonly result: string;
  readonly noRepaint: string;
  readonly oneImage: string;
  readonly images: string;
  readonly credits: string;
  readonly paymentStatus: string;
  /** `{place}` counts from 1. */
  readonly codeCharacter: string;
  readonly minimizeWindow: string;
  readonly maximizeWindow: string;
  readonly closeWindow: string;
  readonly width: string;
  readonly height: string;
}

const LABEL_TEXTS: Readonly<Record<LanguageCode, LabelTexts>> = {
  en: {
    hue: 'Hue',
    colorCode: 'Color Code',
    pickFromScreen: 'Pick color from screen',
    zoomIn: 'Zoom in',
    zoomOut: 'Zoom out',
    toggleSidebar: 'Toggle sidebar',
    loadingEditor: 'Loading editor...',
    waiting: 'Waiting...',
    goToStep: 'Go to step {step}',
    scaleHint: 'Select multiple scales to export icons at different resolutions',
    formatHint: 'Select multiple formats to export icons in different file types',
    uploadNewImage: 'Upload new image',
    noResults: 'No results found',
    noResultsHint: 'Try a different search term',
    remove: 'Remove',
    result: 'Result',
    noRepaint: 'Not available for repaint',
    oneImage: '1 image',
    images: '{count} images',
    credits: 'credits',
    paymentStatus: 'Payment Status',
    codeCharacter: 'Character {place} of invitation code',
    minimizeWindow: 'Minimize window',
    maximizeWindow: 'Maximize or restore window',
    closeWindow: 'Close window',
    width: 'Width',
    height: 'Height',
  },
  zh: {
    hue: '色相',
    colorCode: '颜色代码',
    pickFromScreen: '从屏幕取色',
    zoomIn: '放大',
    zoomOut: '缩小',
    toggleSidebar: '显示或隐藏侧边栏',
    loadingEditor: '正在加载编辑器…',
    waiting: '等待中…',
    goToStep: '转到第 {step} 步',
    scaleHint: '可选择多个倍率，以不同分辨率导出图标',
    formatHint: '可选择多种格式，以不同文件类型导出图标',
    uploadNewImage: '上传新图片',
    noResults: '未找到结果',
    noResultsHint: '请换个关键词试试',
    remove: '移除',
    result: '生成结果',
    noRepaint: '不适用于重绘的图片',
    oneImage: '1 张',
    images: '{count} 张',
    credits: '积分',
    paymentStatus: '支付状态',
    codeCharacter: '邀请码第 {place} 位',
    minimizeWindow: '最小化窗口',
    maximizeWindow: '最大化或还原窗口',
    closeWindow: '关闭窗口',
    width: '宽度',
    height: '高度',
  },
  ko: {
    hue: '색조',
    colorCode: '색상 코드',
    pickFromScreen: '화면에서 색상 선택',
    zoomIn: '확대',
    zoomOut: '축소',
    toggleSidebar: '사이드바 표시 또는 숨기기',
    loadingEditor: '편집기 불러오는 중…',
    waiting: '대기 중…',
    goToStep: '{step}단계로 이동',
    scaleHint: '여러 배율을 선택하면 아이콘을 다양한 해상도로 내보냅니다',
    formatHint: '여러 형식을 선택하면 아이콘을 다양한 파일 형식으로 내보냅니다',
    uploadNewImage: '새 이미지 업로드',
    noResults: '검색 결과가 없습니다',
    noResultsHint: '다른 검색어로 시도해 보세요',
    remove: '제거',
    result: '생성 결과',
    noRepaint: '다시 그린 이미지에는 사용할 수 없음',
    oneImage: '1장',
    images: '{count}장',
    credits: '크레딧',
    paymentStatus: '결제 상태',
    codeCharacter: '초대 코드 {place}번째 문자',
    minimizeWindow: '창 최소화',
    maximizeWindow: '창 최대화 또는 복원',
    closeWindow: '창 닫기',
    width: '너비',
    height: '높이',
  },
  ja: {
    hue: '色相',
    colorCode: 'カラーコード',
    pickFromScreen: '画面から色を取得',
    zoomIn: '拡大',
    zoomOut: '縮小',
    toggleSidebar: 'サイドバーの表示切り替え',
    loadingEditor: 'エディタを読み込み中…',
    waiting: '待機中…',
    goToStep: 'ステップ{step}へ移動',
    scaleHint: '倍率を複数選ぶと、異なる解像度でアイコンを書き出せます',
    formatHint: '形式を複数選ぶと、異なるファイル形式でアイコンを書き出せます',
    uploadNewImage: '新しい画像を追加',
    noResults: '見つかりませんでした',
    noResultsHint: '別の言葉で検索してみてください',
    remove: '外す',
    result: '生成結果',
    noRepaint: '描き直した画像では使えません',
    oneImage: '1枚',
    images: '{count}枚',
    credits: 'クレジット',
    paymentStatus: '支払い状況',
    codeCharacter: '招待コードの{place}文字目',
    minimizeWindow: 'ウィンドウを最小化',
    maximizeWindow: 'ウィンドウを最大化または元に戻す',
    closeWindow: 'ウィンドウを閉じる',
    width: '幅',
    height: '高さ',
  },
};

export const useLabelTexts = (): LabelTexts => LABEL_TEXTS[useLanguage().language];
