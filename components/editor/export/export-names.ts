import { removeExtension } from '@/lib/utils/file-name';

/** The folder that the export suggests: glimbra-My-Logo-20261224 */
export function buildExportFolderName(imageName: string | undefined, now = new Date()): string {
  const name = (removeExtension(imageName ?? '') || 'icon')
    .replace(/[<>:"/\\|?*]/g, '-')
    .replace(/\s+/g, '-')
    .replace(/-+/g, '-')
    .trim();
  return `glimbra-${name}-${now.toISOString().slice(0, 10).replaceAll('-', '')}`;
}
