/** Sent with every history entry, so that later versions recognise the format of its style and export options. */
export const OPTION_VERSIONS = {
  processingOptionsVersion: '2025-01-01',
  exportOptionsVersion: '2025-01-01',
} as const;
