// The console's original methods, which don't write to the log. The logger reports its own failures here: a failed
// write would otherwise cause the next one.
export const unpatchedConsole = {
  debug: console.debug.bind(console),
  info: console.info.bind(console),
  warn: console.warn.bind(console),
  error: console.error.bind(console),
} as const;
