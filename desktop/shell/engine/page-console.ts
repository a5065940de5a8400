// Converts the engine's reports about a page's console, errors and failed requests to console messages.
import type { Protocol } from 'devtools-protocol';
import type { ConsoleMessage } from '../types';
import type { DevToolsSession } from './devtools';

type Level = ConsoleMessage['level'];

const CALL_LEVELS: Readonly<Partial<Record<Protocol.Runtime.ConsoleAPICalledEvent['type'], Level>>> = {
  debug: 'debug',
  warning: 'warn',
  error: 'error',
  assert: 'error',
};
const LOG_LEVELS: Readonly<Record<Protocol.Log.LogEntry['level'], Level>> = {
  verbose: 'debug',
  info: 'info',
  warning: 'warn',
  error: 'error',
};

function textOf({ type, value, description, unserializableValue }: Protocol.Runtime.RemoteObject): string {
  return type === 'string' ? value : (unserializableValue ?? description ?? String(value));
}

export function watchConsole(page: DevToolsSession, report: (message: ConsoleMessage) => void): void {
  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const frame = stackTrace?.callFrames[0];
    report({
      level: CALL_LEVELS[type] ?? 'info',
      message: args.map(textOf).join(' '),
      line: (frame?.lineNumber ?? -1) + 1,
      source: frame?.url ?? '',
    });
  });
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, lineNumber, url = '' } }) => {
    report({
      level: 'error',
      message: exception ? `${text} ${textOf(exception)}` : text,
      line: lineNumber + 1,
      source: url,
    });
  });
  page.on('Log.entryAdded', ({ entry: { source, level, text, lineNumber = -1, url = '' } }) => {
    // The engine complains about our own `beforeunload` listener when the user hasn't touched the page yet.
    if (source === 'intervention' && text.includes("'beforeunload'")) return;
    report({ level: LOG_LEVELS[level], message: text, line: lineNumber + 1, source: url });
  });
}
