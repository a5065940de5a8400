/** The state of the application's updates. Times are milliseconds since 1970. */

/** Whether the service still accepts paid requests from this version. */
export interface CompatibilityStatus {
  readonly minimumVersion: string | null;
  readonly required: boolean;
  readonly checkedAt: number | null;
  readonly error: boolean;
}

export type UpdatePhase =
  | 'disabled'
  | 'idle'
  | 'checking'
  | 'available'
  | 'not-available'
  | 'downloading'
  | 'downloaded'
  | 'installing'
  | 'error';

export interface UpdateProgress {
  readonly percent: number;
  readonly transferred: number;
  readonly total: number;
  readonly bytesPerSecond: number;
}

export type UpdateInstallResult =
  | {
      readonly status: 'succeeded';
      readonly fromVersion: string;
      readonly toVersion: string;
      readonly completedAt: number;
    }
  | {
      readonly status: 'failed';
      readonly fromVersion: string;
      readonly targetVersion: string;
      readonly startedAt: number;
      readonly checkedAt: number;
    };

export interface UpdateStatus {
  readonly compatibility: CompatibilityStatus;
  readonly phase: UpdatePhase;
  readonly currentVersion: string;
  readonly availableVersion: string | null;
  readonly releaseName: string | null;
  readonly releaseDate: string | null;
  readonly releaseNotes: string | null;
  /** Null unless a download is running. */
  readonly progress: UpdateProgress | null;
  /** The last failure, or why updates are disabled. */
  readonly error: string | null;
  readonly feedUrl: string | null;
  readonly autoDownload: boolean;
  readonly isPackaged: boolean;
  readonly canCheck: boolean;
  readonly canDownload: boolean;
  readonly canInstall: boolean;
  readonly lastCheckedAt: number | null;
  /** The outcome of the previous run's install, until a page has requested it. */
  readonly lastInstallResult: UpdateInstallResult | null;
  readonly updatedAt: number;
}
