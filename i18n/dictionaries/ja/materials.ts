import type { UiDictionary } from '../ui-dictionary';

export const materials: UiDictionary['materials'] = {
  library: {
    title: '素材ライブラリ',
    searchPlaceholder: '検索…',
    searchNoMore: '結果は以上です',
    tabs: {
      all: 'すべて',
      uploaded: '追加した画像',
      aiGenerated: 'AI',
    },
    viewMode: {
      grid: 'グリッド表示',
      list: 'リスト表示',
    },
    actions: {
      upload: '画像を追加',
      sort: '並べ替え',
      selectMultiple: '複数選択',
    },
    sorting: {
      newestFirst: '新しい順',
      oldestFirst: '古い順',
    },
    multiSelect: {
      selected: '件を選択中',
      all: 'すべて選択',
      delete: '削除',
      done: '完了',
      cancel: 'キャンセル',
      select: '選択',
    },
    contextMenu: {
      useThisImage: 'この画像を使う',
      download: 'ダウンロード',
      delete: '削除',
      rename: '名前を変更',
    },
    empty: {
      noMaterials: '素材はありません',
      uploadOrGenerateToSee: '画像を追加するか、AIで生成すると、ここに表示されます',
      startCreationToSee: '作成を始めると、ここに表示されます',
      noUploadedMaterials: '追加した画像はありません',
      uploadImagesToSee: '画像を追加すると、ここに表示されます',
      noAIGeneratedImages: 'AI画像はありません',
      generateImagesToSee: 'AIで画像を生成すると、ここに表示されます',
    },
    loading: '素材を読み込み中…',
    loadError: {
      title: '読み込めません',
      description: '素材を読み込めませんでした。もう一度お試しください。',
    },
    pagination: {
      pageInfo: '{current} / {total}ページ',
    },
    deleteDialog: {
      title: '素材を削除',
      description: 'この素材を削除しますか？この操作は取り消せません。',
      warning: 'この素材から書き出した履歴も削除されます。アイコンセットの素材の場合は、セットのアイコンも失われます。',
      cancel: 'キャンセル',
      delete: '削除',
      deleting: '削除中…',
    },
    batchDeleteDialog: {
      title: '素材を削除',
      description: '{count}件の素材を削除しますか？この操作は取り消せません。',
      warning:
        'これらの素材から書き出した履歴も削除されます。アイコンセットの素材が含まれる場合は、セットのアイコンも失われます。',
      cancel: 'キャンセル',
      deleteAll: 'すべて削除',
      deleting: '削除中…',
    },
    storage: {
      localOnly: 'この端末のみ',
      syncedToCloud: 'クラウドに同期済み',
    },
  },
  rename: {
    title: '素材の名前を変更',
    label: '表示名',
    placeholder: '名前を入力…',
    emptyNameError: '名前を入力してください',
    success: '名前を変更しました',
    error: '名前を変更できません',
  },
  recent: {
    title: '最近の素材',
    fullLibrary: 'ライブラリ',
    upload: '追加',
    select: '選択',
    contextMenu: {
      download: 'ダウンロード',
      delete: '削除',
    },
  },
};

export const history: UiDictionary['history'] = {
  dialog: {
    title: '書き出し履歴',
    tabs: {
      local: 'この端末',
      cloud: 'クラウド',
    },
    actions: {
      clearHistory: '履歴を消去',
    },
  },
  loading: {
    history: '履歴を読み込み中…',
    cloudHistory: 'クラウドの履歴を読み込み中…',
  },
  loadError: {
    title: '読み込めません',
    description: '履歴を読み込めませんでした。もう一度お試しください。',
  },
  emptyState: {
    noHistory: '書き出し履歴はありません',
    description: '書き出したアイコンがここに表示され、いつでも復元できます。',
    cloudHistory: 'クラウドの履歴はありません',
    cloudDescription: 'アカウントに同期された履歴がここに表示されます。',
  },
  card: {
    untitled: '名称未設定',
    localHistory: 'この端末',
    restore: '復元',
  },
  cloudCard: {
    title: 'クラウドの履歴',
    synced: '同期済み',
    cannotRestore: '復元できません',
    aiGenerated: 'AI画像',
  },
  incompatible: {
    materialMissing: '元の画像が削除されています',
    processingOptionsOutdated: '以前のバージョンで保存されたスタイルです',
    exportOptionsOutdated: '以前のバージョンで保存された書き出し設定です',
  },
  deleteDialog: {
    title: '履歴を削除',
    description: 'この書き出し履歴を削除しますか？書き出したファイルはそのまま残ります。',
    cancel: 'キャンセル',
    delete: '削除',
    deleting: '削除中…',
  },
  clearAllDialog: {
    title: '履歴を消去',
    description: '書き出し履歴をすべて削除しますか？書き出したファイルはそのまま残ります。',
    warning: 'この操作は取り消せません。',
    cancel: 'キャンセル',
    confirm: '履歴を消去',
    clearing: '消去中…',
  },
  confirmClearAll: '書き出し履歴をすべて削除しますか？',
};

export const sync: UiDictionary['sync'] = {
  syncing: '同期中…',
  pending: '同期待ち',
  pausedMetered: '従量制課金接続のため一時停止中',
  failed: '同期に失敗しました',
  complete: 'すべて同期しました',
  downloadingCount: 'ダウンロード中：{count}',
  remainingCount: '残り：{count}',
  completedCount: '完了：{count}',
  failedCount: '失敗：{count}',
  retryAll: 'すべて再試行',
  resumeAnyway: 'このまま再開',
};

export const storage: UiDictionary['storage'] = {
  quotaExhausted: 'クラウドの素材が上限です',
  quotaExhaustedDesc: '素材を削除して、新しい素材のための空きを作ってください。',
  currentUsage: '使用中',
  slotsNeeded: '必要な空き',
  cleanupPrompt: '長く使っていない素材から削除しますか？',
  autoCleanupOption: '次回から自動で削除する',
  cleanupAndContinue: '削除して続ける',
  cleaning: '削除中…',
};
