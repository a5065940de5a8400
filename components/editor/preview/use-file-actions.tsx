import { FolderOpen, ImageDown, Save } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { useImageTools } from '@/components/ai';
import { useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';

/** An action without a callback isn't offered. */
export interface FileActionProps {
  readonly onOpenEdit?: () => void;
  readonly onSaveEdit?: () => void;
  readonly onExportPng?: () => void;
}

export interface FileAction {
  readonly id: 'open' | 'save' | 'export' | 'vectorize';
  readonly icon: ReactNode;
  readonly label: string;
  readonly run: () => void;
}

/** The actions for toolbar and context menu. The list stays the same object while it offers the same actions. */
export function useFileActions({ onOpenEdit, onSaveEdit, onExportPng }: FileActionProps): readonly FileAction[] {
  const texts = useLanguage().t.iconGenerator.preview.fileMenu;
  const { vectorize } = useImageTools();
  const open = useStableAction(onOpenEdit);
  const save = useStableAction(onSaveEdit);
  const exportPng = useStableAction(onExportPng);
  return useMemo(() => {
    const actions: readonly (FileAction | null)[] = [
      open && { id: 'open', icon: <FolderOpen />, label: texts.openEdit, run: open },
      save && { id: 'save', icon: <Save />, label: texts.saveEdit, run: save },
      exportPng && { id: 'export', icon: <ImageDown />, label: texts.exportPng, run: exportPng },
      {
        id: 'vectorize',
        icon: <vectorize.icon />,
        label: vectorize.label,
        run: () => vectorize.open(),
      },
    ];
    return actions.filter((action) => action !== null);
  }, [texts, vectorize, open, save, exportPng]);
}

function useStableAction(action: (() => void) | undefined): (() => void) | null {
  const run = useStableCallback(() => action?.());
  return action ? run : null;
}
