import type { UiDictionary } from '../ui-dictionary';

export const common: UiDictionary['common'] = {
  save: '保存',
  cancel: 'キャンセル',
  delete: '削除',
  edit: '編集',
  change: '変更',
  loading: '読み込み中…',
  error: 'エラー',
  success: '完了',
  confirm: '確認',
  back: '戻る',
  close: '閉じる',
  apply: '適用',
  reset: 'リセット',
  download: 'ダウンロード',
  upload: 'アップロード',
  preview: 'プレビュー',
  next: '次へ',
  previous: '前へ',
  done: '完了',
  copied: 'コピーしました',
  support: 'サポート',
  portalOpenFailed: 'お支払い管理ページを開けません',
  portalOpenFailedHint: '接続を確認して、もう一度お試しください。',
  checkoutOpenFailed: 'お支払いページを開けません',
  checkoutOpenFailedHint: '接続を確認して、もう一度お試しください。',
};

export const siteNotices: UiDictionary['siteNotices'] = {
  appUpdate: {
    title: '新しいバージョンがあります',
    description: '再読み込みすると、最新のGlimbraを使えます。',
    action: '再読み込み',
    actionPending: '再読み込み中…',
    actionAlt: 'ページを再読み込みしてGlimbraを更新',
  },
  tosUpdate: {
    badge: 'ポリシー変更',
    title: '規約を更新しました',
    description: 'AIの審査、お支払い、デスクトップ版の更新、プライバシーについて。',
    review: '規約を見る',
    dismiss: '閉じる',
    updatedOn: '{date}更新',
  },
};

export const errors: UiDictionary['errors'] = {
  generic: '問題が発生しました',
  network: 'Glimbraに接続できません。ネットワークを確認して、もう一度お試しください。',
  unauthorized: '続けるにはログインしてください。',
  notFound: '見つかりません',
  serverError: 'Glimbraで問題が発生しています。しばらくしてからもう一度お試しください。',
  tryAgain: '再試行',
  concurrentJobLimit: '同時実行の上限に達しました',
  concurrentJobLimitMessage: 'AI生成は同時に{max}件まで実行できます。実行中の生成が終わるまでお待ちください。',
};
