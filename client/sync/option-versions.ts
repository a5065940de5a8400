/** Sent with every history entry, so that a later version can tell which style and export options it holds. */
export const OPTION_VERSIONS = {
  processingOptionsVersion: '2025-01-01',
  exportOptionsVersion: '2025-01-01',
} as const;
