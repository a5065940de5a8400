// The host's only reader and writer of files that the user chose.
import { access } from 'node:fs/promises';
import type {
  DesktopBinaryWriteResult,
  DesktopDirectoryExportRequest,
  DesktopDirectoryExportResult,
  DesktopExportDirectoryChoice,
  DesktopExportDirectoryRequest,
  DesktopOpenedFile,
  DesktopSaveBinaryRequest,
} from '@/desktop/shared/files';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { Shell, ShellWindow } from '@/desktop/shell/types';
import { guessMimeType } from './mime-types';
import type { DesktopStore } from './store/desktop-store';

export interface ZipExtractRequest extends Omit<DesktopDirectoryExportRequest, 'files'> {
  /** The archive. */
  readonly data: Uint8Array;
}

const notYet = (): never => {
  throw new Error('Files can not be written yet');
};

export class NativeFileService {
  constructor(
    readonly shell: Pick<Shell, 'dialogs'>,
    readonly store: DesktopStore,
    readonly getMainWindow: () => ShellWindow | null,
  ) {}

  async importMaterialFiles(): Promise<readonly DesktopMaterial[]> {
    return notYet();
  }

  async saveBinary(_request: DesktopSaveBinaryRequest): Promise<DesktopBinaryWriteResult> {
    return notYet();
  }

  async writeBinary(_request: DesktopSaveBinaryRequest): Promise<DesktopBinaryWriteResult> {
    return notYet();
  }

  async writeManagedBinary(_request: DesktopSaveBinaryRequest): Promise<DesktopBinaryWriteResult> {
    return notYet();
  }

  async chooseExportDirectory(_request: DesktopExportDirectoryRequest): Promise<DesktopExportDirectoryChoice> {
    return notYet();
  }

  async exportFiles(_request: DesktopDirectoryExportRequest): Promise<DesktopDirectoryExportResult> {
    return notYet();
  }

  async extractZip(_request: ZipExtractRequest): Promise<DesktopDirectoryExportResult> {
    return notYet();
  }

  async readBinary(_filePath?: string): Promise<DesktopOpenedFile> {
    return notYet();
  }

  guessMimeType(filePath: string): string {
    return guessMimeType(filePath);
  }
}

export const fileExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
