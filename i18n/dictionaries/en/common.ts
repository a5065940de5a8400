export const common = {
  save: 'Save',
  cancel: 'Cancel',
  delete: 'Delete',
  edit: 'Edit',
  change: 'Change',
  loading: 'Loading...',
  error: 'Error',
  success: 'Success',
  confirm: 'Confirm',
  back: 'Back',
  close: 'Close',
  apply: 'Apply',
  reset: 'Reset',
  download: 'Download',
  upload: 'Upload',
  preview: 'Preview',
  next: 'Next',
  previous: 'Previous',
  done: 'Done',
  copied: 'Copied',
  support: 'Support',
  portalOpenFailed: 'Unable to open the billing page',
  portalOpenFailedHint: 'Please check your connection and try again.',
  checkoutOpenFailed: 'Unable to open checkout',
  checkoutOpenFailedHint: 'Please check your connection and try again.',
};

export const siteNotices = {
  appUpdate: {
    title: 'New version available',
    description: 'Reload to use the latest version of Glimbra.',
    action: 'Reload',
    actionPending: 'Reloading...',
    actionAlt: 'Reload the page to update Glimbra',
  },
  tosUpdate: {
    badge: 'Policy Update',
    title: 'Terms updated',
    description: 'AI screening, billing, Desktop updates and privacy.',
    review: 'Review terms',
    dismiss: 'Dismiss',
    updatedOn: 'Updated {date}',
  },
};

export const errors = {
  generic: 'Something went wrong',
  network: 'No connection to Glimbra. Please check your network and try again.',
  unauthorized: 'Please sign in to continue.',
  notFound: 'Not found',
  serverError: 'Glimbra is having trouble right now. Please try again later.',
  tryAgain: 'Try Again',
  concurrentJobLimit: 'Concurrent job limit reached',
  concurrentJobLimitMessage:
    'You have reached the maximum of {max} concurrent AI generation tasks. Please wait for existing tasks to complete.',
};
