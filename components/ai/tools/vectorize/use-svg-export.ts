import { useState } from 'react';
import { saveTextWithDesktopDialog } from '@/client/materials/save-file';
import { useLanguage } from '@/i18n';
import { downloadFile } from '@/lib/generator/project-file/pickers';
import { toast } from '@/stores/toast';

const SVG = 'image/svg+xml';

export interface SvgExport {
  readonly isExporting: boolean;
  readonly exportSvg: (load: () => string | Promise<string>, name: string) => Promise<void>;
}

export function useSvgExport(): SvgExport {
  const t = useLanguage().t.vectorize;
  const [isExporting, setIsExporting] = useState(false);
  const exportSvg: SvgExport['exportSvg'] = async (load, name) => {
    setIsExporting(true);
    try {
      if (await saveSvg(await load(), `${name}.svg`)) {
        toast({ title: t.exportSuccess, description: t.exportSuccessDescription });
      }
    } catch (error) {
      console.error('Export failed:', error);
      toast({ title: t.errors.exportFailed, variant: 'destructive' });
    } finally {
      setIsExporting(false);
    }
  };
  return { isExporting, exportSvg };
}

/** Resolves to false when the user cancels. */
async function saveSvg(svg: string, suggestedName: string): Promise<boolean> {
  const filters = [{ name: 'SVG Image', extensions: ['svg'] }];
  const isSaved = await saveTextWithDesktopDialog(svg, SVG, { suggestedName, filters });
  if (isSaved === null) downloadFile(new Blob([svg], { type: SVG }), suggestedName);
  return isSaved ?? true;
}
