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
  '(?<![?&])token', // in URLs, the last mask covers it and keeps the parameters that follow
].join('|');
// Between a key and its value, in a header, in JSON or in an assignment.
const SEPARATOR = `["']?\\s*[:=]\\s*["']?`;

/** The order matters: a later mask may match the output of an earlier one. */
const MASKS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\bBearer\s+[\w.~+/=-]+/gi, `Bearer ${REDACTED}`],
  // The device credential and the token of the local MCP server.
  [/\b(?:gb_desktop_|glb_local_)[\w.~-]+/gi, REDACTED],
  // A cookie header holds many pairs, so the rest of the line is masked.
  [new RegExp(`(\\b(?:set-)?cookie${SEPARATOR})[^\\r\\n]+`, 'gi'), `$1${REDACTED}`],
  [new RegExp(`(\\b(?:${SECRET_WORDS})${SEPARATOR})[^\\s,"'}]+`, 'gi'), `$1${REDACTED}`],
  [/([?&](?:token|key|secret|signature|credential|nonce|session)=)[^&\s]+/gi, `$1${REDACTED}`],
];

/** Masks secrets in text for the log or the crash service. */
export const redactSensitiveText = (text: string): string =>
  MASKS.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text);
