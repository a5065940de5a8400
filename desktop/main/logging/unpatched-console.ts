// The console as it was before its calls were mirrored into the log. The logger reports its own failures here, or a
// failed write would cause the next one.
export const unpatchedConsole = {
  debug: console.debug.bind(console),
  info: console.info.bind(console),
  warn: console.warn.bind(console),
  error: console.error.bind(console),
} as const;
