import type { UiDictionary } from '../ui-dictionary';

export const materials: UiDictionary['materials'] = {
  library: {
    title: '素材库',
    searchPlaceholder: '搜索…',
    searchNoMore: '没有更多结果',
    tabs: {
      all: '全部',
      uploaded: '上传',
      aiGenerated: 'AI',
    },
    viewMode: {
      grid: '网格视图',
      list: '列表视图',
    },
    actions: {
      upload: '上传图片',
      sort: '排序',
      selectMultiple: '多选',
    },
    sorting: {
      newestFirst: '最新优先',
      oldestFirst: '最早优先',
    },
    multiSelect: {
      selected: '项已选',
      all: '全选',
      delete: '删除',
      done: '完成',
      cancel: '取消',
      select: '选择',
    },
    contextMenu: {
      useThisImage: '使用此图片',
      download: '下载',
      delete: '删除',
      rename: '重命名',
    },
    empty: {
      noMaterials: '暂无素材',
      uploadOrGenerateToSee: '上传图片或用 AI 生成后，会显示在这里',
      startCreationToSee: '开始创作后，素材会显示在这里',
      noUploadedMaterials: '暂无上传的图片',
      uploadImagesToSee: '上传的图片会显示在这里',
      noAIGeneratedImages: '暂无 AI 图片',
      generateImagesToSee: '用 AI 生成的图片会显示在这里',
    },
    loading: '正在加载素材…',
    loadError: {
      title: '加载失败',
      description: '无法加载素材，请重试。',
    },
    pagination: {
      pageInfo: '第 {current} / {total} 页',
    },
    deleteDialog: {
      title: '删除素材',
      description: '确定要删除这个素材吗？此操作无法撤销。',
      warning: '用它导出的历史记录也会一并删除。如果它属于某个图标集，图标集中的图标也会丢失。',
      cancel: '取消',
      delete: '删除',
      deleting: '删除中…',
    },
    batchDeleteDialog: {
      title: '删除素材',
      description: '确定要删除 {count} 个素材吗？此操作无法撤销。',
      warning: '用它们导出的历史记录也会一并删除。如果其中有图标集的素材，图标集中的图标也会丢失。',
      cancel: '取消',
      deleteAll: '全部删除',
      deleting: '删除中…',
    },
    storage: {
      localOnly: '仅保存在此设备',
      syncedToCloud: '已同步到云端',
    },
  },
  rename: {
    title: '重命名素材',
    label: '显示名称',
    placeholder: '输入名称…',
    emptyNameError: '名称不能为空',
    success: '已重命名',
    error: '重命名失败',
  },
  recent: {
    title: '最近素材',
    fullLibrary: '素材库',
    upload: '上传',
    select: '选择',
    contextMenu: {
      download: '下载',
      delete: '删除',
    },
  },
};

export const history: UiDictionary['history'] = {
  dialog: {
    title: '导出历史',
    tabs: {
      local: '本地',
      cloud: '云端',
    },
    actions: {
      clearHistory: '清空历史',
    },
  },
  loading: {
    history: '正在加载历史…',
    cloudHistory: '正在加载云端历史…',
  },
  loadError: {
    title: '加载失败',
    description: '无法加载历史，请重试。',
  },
  emptyState: {
    noHistory: '还没有导出记录',
    description: '导出的图标会显示在这里，随时可以恢复。',
    cloudHistory: '还没有云端历史',
    cloudDescription: '同步到账号的导出记录会显示在这里。',
  },
  card: {
    untitled: '未命名',
    localHistory: '本地',
    restore: '恢复',
  },
  cloudCard: {
    title: '云端导出',
    synced: '已同步',
    cannotRestore: '无法恢复',
    aiGenerated: 'AI 图片',
  },
  incompatible: {
    materialMissing: '原图已被删除',
    processingOptionsOutdated: '样式由旧版本保存',
    exportOptionsOutdated: '导出选项由旧版本保存',
  },
  deleteDialog: {
    title: '删除导出记录',
    description: '确定要从历史中删除这条导出记录吗？已导出的文件不受影响。',
    cancel: '取消',
    delete: '删除',
    deleting: '删除中…',
  },
  clearAllDialog: {
    title: '清空历史',
    description: '确定要删除全部导出历史吗？已导出的文件不受影响。',
    warning: '此操作无法撤销。',
    cancel: '取消',
    confirm: '清空历史',
    clearing: '清空中…',
  },
  confirmClearAll: '删除全部导出历史？',
};

export const sync: UiDictionary['sync'] = {
  syncing: '同步中…',
  pending: '等待同步',
  pausedMetered: '当前为按流量计费的网络，已暂停',
  failed: '同步失败',
  complete: '已全部同步',
  downloadingCount: '下载中：{count}',
  remainingCount: '剩余：{count}',
  completedCount: '已完成：{count}',
  failedCount: '失败：{count}',
  retryAll: '全部重试',
  resumeAnyway: '仍要继续',
};

export const storage: UiDictionary['storage'] = {
  quotaExhausted: '云端素材库已满',
  quotaExhaustedDesc: '删除一些素材，为新素材腾出空间。',
  currentUsage: '已使用',
  slotsNeeded: '还需要',
  cleanupPrompt: '要删除最久没用过的素材吗？',
  autoCleanupOption: '以后自动清理',
  cleanupAndContinue: '删除并继续',
  cleaning: '删除中…',
};
