/** Marks entries as regular Unix files. Without a system, `unzip` garbles names that aren't plain ASCII. */
export const ZIP_ENTRIES = { os: 3, attrs: 0o100644 << 16 } as const;
