import { appendFileSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { formatLogValue } from './format';
import { redactSensitiveText } from './redaction';
import { unpatchedConsole } from './unpatched-console';

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';

/** Part of every record: identifies the run and the build. */
export interface LogContext {
  readonly sessionId: string;
  readonly appVersion: string;
  readonly buildNumber: string | null;
  readonly isPackaged: boolean;
  readonly platform: string;
  readonly arch: string;
  readonly remoteApiOrigin: string;
}

export type LogDetails = Readonly<Record<string, string | number | boolean | null>>;

export const LOG_FILE_NAME = 'glimbra-desktop.log';
const ROTATED_FILE = /^glimbra-desktop\.(\d+)\.log$/;

const DEFAULT_MAX_LOG_SIZE_BYTES = 5_242_880;
const MIN_LOG_SIZE_BYTES = 262_144;
const MAX_LOG_SIZE_BYTES = 20_971_520;
const DEFAULT_MAX_LOG_FILES = 5;
const MIN_LOG_FILES = 2;
const MAX_LOG_FILES = 10;
const MAX_TOTAL_LOG_SIZE_BYTES = 52_428_800;

const MAX_LOG_MESSAGE_LENGTH = 32_000;
const MAX_EVENT_LENGTH = 120;
const MAX_DETAILS = 50;
const MAX_DETAIL_KEY_LENGTH = 80;
const MAX_DETAIL_LENGTH = 2000;

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);

function readCount(name: string, fallback: number): number {
  const value = Number.parseInt(process.env[name] ?? '', 10);
  return value > 0 ? value : fallback;
}

const rotatedFileName = (index: number) => `glimbra-desktop.${index}.log`;

const isMissing = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'ENOENT';

function renameIfPresent(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}

function truncateDetails(details: LogDetails): LogDetails {
  return Object.fromEntries(
    Object.entries(details)
      .slice(0, MAX_DETAILS)
      .map(([key, value]) => [
        key.slice(0, MAX_DETAIL_KEY_LENGTH),
        typeof value === 'string' ? redactSensitiveText(value).slice(0, MAX_DETAIL_LENGTH) : value,
      ]),
  );
}

/** Writes one JSON record per line. Never throws: a record that can't be written is reported on the console instead. */
export class RotatingDesktopLogger {
  readonly #logsPath: string;
  readonly #context: LogContext;
  readonly #maxBytes = clamp(
    readCount('GLIMBRA_DESKTOP_LOG_MAX_BYTES', DEFAULT_MAX_LOG_SIZE_BYTES),
    MIN_LOG_SIZE_BYTES,
    MAX_LOG_SIZE_BYTES,
  );
  /** Counts the current file and the rotated ones. */
  readonly #fileCount = clamp(
    Math.floor(MAX_TOTAL_LOG_SIZE_BYTES / this.#maxBytes),
    MIN_LOG_FILES,
    clamp(readCount('GLIMBRA_DESKTOP_LOG_MAX_FILES', DEFAULT_MAX_LOG_FILES), MIN_LOG_FILES, MAX_LOG_FILES),
  );
  #size = 0;

  constructor(logsPath: string, context: LogContext) {
    this.#logsPath = logsPath;
    this.#context = context;
    this.#attempt(() => {
      mkdirSync(logsPath, { recursive: true });
      this.#size = sizeOf(this.#file(LOG_FILE_NAME));
      for (const name of readdirSync(logsPath)) {
        const index = ROTATED_FILE.exec(name)?.[1];
        if (index && Number(index) >= this.#fileCount) rmSync(this.#file(name), { force: true });
      }
    });
  }

  getLogsPath(): string {
    return this.#logsPath;
  }

  write(level: LogLevel, scope: string, ...values: readonly unknown[]): void {
    this.#attempt(() => {
      const message = values.map(formatLogValue).join(' ');
      const isTooLong = message.length > MAX_LOG_MESSAGE_LENGTH;
      this.#append(level, scope, {
        message: isTooLong ? `${message.slice(0, MAX_LOG_MESSAGE_LENGTH)}...[truncated]` : message,
      });
    });
  }

  writeDiagnostic(level: LogLevel, scope: string, event: string, details: LogDetails): void {
    this.#attempt(() => {
      const label = redactSensitiveText(event).slice(0, MAX_EVENT_LENGTH);
      this.#append(level, scope, { event: label, details: truncateDetails(details), message: label });
    });
  }

  #attempt(work: () => void): void {
    try {
      work();
    } catch (error) {
      unpatchedConsole.error('[DesktopLogger] Failed to write log entry:', error);
    }
  }

  #append(level: LogLevel, scope: string, content: object): void {
    const timestamp = new Date().toISOString();
    const record = { timestamp, level, scope, pid: process.pid, ...this.#context, ...content };
    const line = `${JSON.stringify(record)}\n`;
    const length = Buffer.byteLength(line);
    if (this.#size + length > this.#maxBytes) this.#rotate();
    this.#appendLine(line);
    this.#size += length;
  }

  #appendLine(line: string): void {
    try {
      appendFileSync(this.#file(LOG_FILE_NAME), line);
    } catch (error) {
      if (!isMissing(error)) throw error;
      // The folder was deleted while the host was running.
      mkdirSync(this.#logsPath, { recursive: true });
      appendFileSync(this.#file(LOG_FILE_NAME), line);
    }
  }

  #rotate(): void {
    rmSync(this.#file(rotatedFileName(this.#fileCount - 1)), { force: true });
    for (let index = this.#fileCount - 2; index > 0; index--) {
      renameIfPresent(this.#file(rotatedFileName(index)), this.#file(rotatedFileName(index + 1)));
    }
    renameIfPresent(this.#file(LOG_FILE_NAME), this.#file(rotatedFileName(1)));
    this.#size = 0;
  }

  #file(name: string): string {
    return join(this.#logsPath, name);
  }
}
