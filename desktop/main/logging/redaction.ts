const REDACTED = '[REDACTED]';

const SECRET_WORDS = [
  'authorization',
  'password',
  'secret',
  'credential',
  'nonce',
  'session',
  'access[_-]?token',
  'refresh[_-]?token',
  'api[_-]?key',
  '(?<![?&])token', // in addresses, what follows it stays
].join('|');
// Between a key and its value, in a header, in JSON or in an assignment.
const SEPARATOR = `["']?\\s*[:=]\\s*["']?`;

/** In this order: a later mask may cover what an earlier one has written. */
const MASKS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\bBearer\s+[\w.~+/=-]+/gi, `Bearer ${REDACTED}`],
  // The device credential and the token of the local MCP server.
  [/\b(?:gb_desktop_|glb_local_)[\w.~-]+/gi, REDACTED],
  // A cookie line holds many pairs, so all of it goes.
  [new RegExp(`(\\b(?:set-)?cookie${SEPARATOR})[^\\r\\n]+`, 'gi'), `$1${REDACTED}`],
  [new RegExp(`(\\b(?:${SECRET_WORDS})${SEPARATOR})[^\\s,"'}]+`, 'gi'), `$1${REDACTED}`],
  [/([?&](?:token|key|secret|signature|credential|nonce|session)=)[^&\s]+/gi, `$1${REDACTED}`],
];

/** Hides secrets in a text that leaves the process: into the log, or to the crash service. */
export const redactSensitiveText = (text: string): string =>
  MASKS.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text);
