export const materials = {
  library: {
    title: 'Materials Library',
    searchPlaceholder: 'Search...',
    searchNoMore: 'No more results',
    tabs: {
      all: 'All',
      uploaded: 'Uploaded',
      aiGenerated: 'AI',
    },
    viewMode: {
      grid: 'Grid view',
      list: 'List view',
    },
    actions: {
      upload: 'Upload images',
      sort: 'Sort',
      selectMultiple: 'Select multiple',
    },
    sorting: {
      newestFirst: 'Newest first',
      oldestFirst: 'Oldest first',
    },
    multiSelect: {
      selected: 'selected',
      all: 'Select All',
      delete: 'Delete',
      done: 'Done',
      cancel: 'Cancel',
      select: 'Select',
    },
    contextMenu: {
      useThisImage: 'Use This Image',
      download: 'Download',
      delete: 'Delete',
      rename: 'Rename',
    },
    empty: {
      noMaterials: 'No Materials',
      uploadOrGenerateToSee: 'Upload images or use AI generation to see them here',
      startCreationToSee: 'Start a creation to see them here',
      noUploadedMaterials: 'No Uploaded Images',
      uploadImagesToSee: 'Upload images to see them here',
      noAIGeneratedImages: 'No AI Images',
      generateImagesToSee: 'Generate images with AI to see them here',
    },
    loading: 'Loading materials...',
    loadError: {
      title: 'Failed to load',
      description: 'Unable to load materials. Please try again.',
    },
    pagination: {
      pageInfo: 'Page {current} / {total}',
    },
    deleteDialog: {
      title: 'Delete Material',
      description: 'Are you sure you want to delete this material? This action cannot be undone.',
      warning:
        'Export history made from it will be deleted too. If it belongs to an icon set, the set loses its icons.',
      cancel: 'Cancel',
      delete: 'Delete',
      deleting: 'Deleting...',
    },
    batchDeleteDialog: {
      title: 'Delete Materials',
      description: 'Are you sure you want to delete {count} items? This action cannot be undone.',
      warning:
        'Export history made from them will be deleted too. If some belong to an icon set, the set loses its icons.',
      cancel: 'Cancel',
      deleteAll: 'Delete All',
      deleting: 'Deleting...',
    },
    storage: {
      localOnly: 'Only on this device',
      syncedToCloud: 'Synced to cloud',
    },
  },
  rename: {
    title: 'Rename Material',
    label: 'Display Name',
    placeholder: 'Enter a name...',
    emptyNameError: 'Name cannot be empty',
    success: 'Renamed successfully',
    error: 'Failed to rename',
  },
  recent: {
    title: 'Recent Materials',
    fullLibrary: 'Full Library',
    upload: 'Upload',
    select: 'Select',
    contextMenu: {
      download: 'Download',
      delete: 'Delete',
    },
  },
};

export const history = {
  dialog: {
    title: 'Export History',
    tabs: {
      local: 'Local',
      cloud: 'Cloud',
    },
    actions: {
      clearHistory: 'Clear History',
    },
  },
  loading: {
    history: 'Loading history...',
    cloudHistory: 'Loading cloud history...',
  },
  loadError: {
    title: 'Failed to load',
    description: 'Unable to load history. Please try again.',
  },
  emptyState: {
    noHistory: 'No exports yet',
    description: 'Icons you export appear here, ready to restore.',
    cloudHistory: 'No cloud history yet',
    cloudDescription: 'Exports synced to your account appear here.',
  },
  card: {
    untitled: 'Untitled',
    localHistory: 'Local',
    restore: 'Restore',
  },
  cloudCard: {
    title: 'Cloud export',
    synced: 'Synced',
    cannotRestore: 'Cannot be restored',
    aiGenerated: 'AI image',
  },
  incompatible: {
    materialMissing: 'The source image was deleted',
    processingOptionsOutdated: 'The style was saved by an older version',
    exportOptionsOutdated: 'The export options were saved by an older version',
  },
  deleteDialog: {
    title: 'Delete Export',
    description: 'Are you sure you want to delete this export from your history? Exported files stay where they are.',
    cancel: 'Cancel',
    delete: 'Delete',
    deleting: 'Deleting...',
  },
  clearAllDialog: {
    title: 'Clear History',
    description: 'Are you sure you want to delete your whole export history? Exported files stay where they are.',
    warning: 'This action cannot be undone.',
    cancel: 'Cancel',
    confirm: 'Clear History',
    clearing: 'Clearing...',
  },
  confirmClearAll: 'Delete your whole export history?',
};

export const sync = {
  syncing: 'Syncing...',
  pending: 'Waiting to sync',
  pausedMetered: 'Paused on a metered connection',
  failed: 'Sync failed',
  complete: 'Everything is synced',
  downloadingCount: 'Downloading: {count}',
  remainingCount: 'Remaining: {count}',
  completedCount: 'Completed: {count}',
  failedCount: 'Failed: {count}',
  retryAll: 'Retry All',
  resumeAnyway: 'Resume Anyway',
};

export const storage = {
  quotaExhausted: 'Cloud library is full',
  quotaExhaustedDesc: 'Delete some materials to make room for new ones.',
  currentUsage: 'In use',
  slotsNeeded: 'Needed',
  cleanupPrompt: 'Delete the materials you have not used for the longest time?',
  autoCleanupOption: 'Do this automatically from now on',
  cleanupAndContinue: 'Delete and Continue',
  cleaning: 'Deleting...',
};
