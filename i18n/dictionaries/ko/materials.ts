import type { UiDictionary } from '../ui-dictionary';

export const materials: UiDictionary['materials'] = {
  library: {
    title: '에셋 라이브러리',
    searchPlaceholder: '검색…',
    searchNoMore: '결과가 더 없습니다',
    tabs: {
      all: '전체',
      uploaded: '업로드',
      aiGenerated: 'AI',
    },
    viewMode: {
      grid: '그리드 보기',
      list: '목록 보기',
    },
    actions: {
      upload: '이미지 업로드',
      sort: '정렬',
      selectMultiple: '여러 개 선택',
    },
    sorting: {
      newestFirst: '최신순',
      oldestFirst: '오래된순',
    },
    multiSelect: {
      selected: '개 선택됨',
      all: '모두 선택',
      delete: '삭제',
      done: '완료',
      cancel: '취소',
      select: '선택',
    },
    contextMenu: {
      useThisImage: '이 이미지 사용',
      download: '다운로드',
      delete: '삭제',
      rename: '이름 변경',
    },
    empty: {
      noMaterials: '에셋 없음',
      uploadOrGenerateToSee: '이미지를 업로드하거나 AI로 생성하면 여기에 표시됩니다',
      startCreationToSee: '작업을 시작하면 에셋이 여기에 표시됩니다',
      noUploadedMaterials: '업로드한 이미지 없음',
      uploadImagesToSee: '이미지를 업로드하면 여기에 표시됩니다',
      noAIGeneratedImages: 'AI 이미지 없음',
      generateImagesToSee: 'AI로 이미지를 생성하면 여기에 표시됩니다',
    },
    loading: '에셋 불러오는 중…',
    loadError: {
      title: '불러오기 실패',
      description: '에셋을 불러올 수 없습니다. 다시 시도하세요.',
    },
    pagination: {
      pageInfo: '{current} / {total}페이지',
    },
    deleteDialog: {
      title: '에셋 삭제',
      description: '이 에셋을 삭제할까요? 이 작업은 되돌릴 수 없습니다.',
      warning: '이 에셋으로 내보낸 기록도 함께 삭제됩니다. 아이콘 세트에 속한 에셋이면 세트의 아이콘도 사라집니다.',
      cancel: '취소',
      delete: '삭제',
      deleting: '삭제 중…',
    },
    batchDeleteDialog: {
      title: '에셋 삭제',
      description: '에셋 {count}개를 삭제할까요? 이 작업은 되돌릴 수 없습니다.',
      warning:
        '선택한 에셋으로 내보낸 기록도 함께 삭제됩니다. 아이콘 세트에 속한 에셋이 있으면 세트의 아이콘도 사라집니다.',
      cancel: '취소',
      deleteAll: '모두 삭제',
      deleting: '삭제 중…',
    },
    storage: {
      localOnly: '이 기기에만 저장됨',
      syncedToCloud: '클라우드에 동기화됨',
    },
  },
  rename: {
    title: '에셋 이름 변경',
    label: '표시 이름',
    placeholder: '이름 입력…',
    emptyNameError: '이름을 입력하세요',
    success: '이름을 변경했습니다',
    error: '이름을 변경할 수 없습니다',
  },
  recent: {
    title: '최근 에셋',
    fullLibrary: '라이브러리',
    upload: '업로드',
    select: '선택',
    contextMenu: {
      download: '다운로드',
      delete: '삭제',
    },
  },
};

export const history: UiDictionary['history'] = {
  dialog: {
    title: '내보내기 기록',
    tabs: {
      local: '로컬',
      cloud: '클라우드',
    },
    actions: {
      clearHistory: '기록 지우기',
    },
  },
  loading: {
    history: '기록 불러오는 중…',
    cloudHistory: '클라우드 기록 불러오는 중…',
  },
  loadError: {
    title: '불러오기 실패',
    description: '기록을 불러올 수 없습니다. 다시 시도하세요.',
  },
  emptyState: {
    noHistory: '내보낸 아이콘이 없습니다',
    description: '내보낸 아이콘이 여기에 표시되며 언제든 복원할 수 있습니다.',
    cloudHistory: '클라우드 기록이 없습니다',
    cloudDescription: '계정에 동기화된 기록이 여기에 표시됩니다.',
  },
  card: {
    untitled: '제목 없음',
    localHistory: '로컬',
    restore: '복원',
  },
  cloudCard: {
    title: '클라우드 기록',
    synced: '동기화됨',
    cannotRestore: '복원할 수 없음',
    aiGenerated: 'AI 이미지',
  },
  incompatible: {
    materialMissing: '원본 이미지가 삭제되었습니다',
    processingOptionsOutdated: '이전 버전에서 저장한 스타일입니다',
    exportOptionsOutdated: '이전 버전에서 저장한 내보내기 옵션입니다',
  },
  deleteDialog: {
    title: '기록 삭제',
    description: '이 내보내기 기록을 삭제할까요? 내보낸 파일은 그대로 남습니다.',
    cancel: '취소',
    delete: '삭제',
    deleting: '삭제 중…',
  },
  clearAllDialog: {
    title: '기록 지우기',
    description: '내보내기 기록을 모두 삭제할까요? 내보낸 파일은 그대로 남습니다.',
    warning: '이 작업은 되돌릴 수 없습니다.',
    cancel: '취소',
    confirm: '기록 지우기',
    clearing: '지우는 중…',
  },
  confirmClearAll: '내보내기 기록을 모두 삭제할까요?',
};

export const sync: UiDictionary['sync'] = {
  syncing: '동기화 중…',
  pending: '동기화 대기 중',
  pausedMetered: '종량제 네트워크라 일시중지됨',
  failed: '동기화 실패',
  complete: '모두 동기화됨',
  downloadingCount: '다운로드 중: {count}',
  remainingCount: '남음: {count}',
  completedCount: '완료: {count}',
  failedCount: '실패: {count}',
  retryAll: '모두 재시도',
  resumeAnyway: '그래도 계속',
};

export const storage: UiDictionary['storage'] = {
  quotaExhausted: '클라우드 라이브러리가 가득 찼습니다',
  quotaExhaustedDesc: '에셋을 삭제해 새 에셋을 넣을 자리를 만드세요.',
  currentUsage: '사용 중',
  slotsNeeded: '필요',
  cleanupPrompt: '가장 오래 사용하지 않은 에셋을 삭제할까요?',
  autoCleanupOption: '앞으로 자동으로 삭제',
  cleanupAndContinue: '삭제하고 계속',
  cleaning: '삭제 중…',
};
