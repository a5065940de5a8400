// The projects that the host detected in an export folder, and the files that an export left out because of them.

/** A platform project in the export folder. */
export interface DesktopExportProjectDetection {
  readonly preset: string;
  readonly projectRoot: true;
  /** The preset's top-level folders that exist in the project. */
  readonly allowedRootFolders: readonly string[];
  /** The preset's top-level folders that the project lacks. Files for them are left out. */
  readonly skippedRootFolders: readonly string[];
  /** Prefix of an output path → its replacement in the user's project. When absent, all paths are kept. */
  readonly pathRewrites?: Readonly<Record<string, string>>;
}

export interface DesktopExportFilterContext {
  /** Absolute. */
  readonly outputDirectory: string;
  readonly detections: readonly DesktopExportProjectDetection[];
}

export interface DesktopExportPathDecision {
  readonly shouldInclude: boolean;
  /** The path after rewriting. */
  readonly relativePath: string;
  readonly rootFolder: string | null;
  /** The missing folder that excluded the file; null when the file is included. */
  readonly skippedRootFolder: string | null;
}

export interface DesktopExportSkippedFile {
  readonly preset: string;
  readonly relativePath: string;
  readonly rootFolder: string;
}

export interface DesktopExportSkippedPlatformFolder {
  readonly preset: string;
  readonly rootFolder: string;
  readonly files: number;
}

export interface DesktopExportFilteringSummary {
  readonly projectDetection: readonly DesktopExportProjectDetection[];
  readonly skippedFiles: readonly DesktopExportSkippedFile[];
  readonly skippedPlatformFolders: readonly DesktopExportSkippedPlatformFolder[];
}
