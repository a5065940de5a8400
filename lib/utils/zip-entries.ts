/** Ordinary files of a Unix system. Those of no system get wrong names from `unzip` when they have more than ASCII. */
export const ZIP_ENTRIES = { os: 3, attrs: 0o100644 << 16 } as const;
