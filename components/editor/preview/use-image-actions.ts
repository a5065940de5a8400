import { useMemo } from 'react';
import { useLanguage } from '@/i18n';
import { useStableCallback } from '../use-stable-callback';

/** What can be done with the current image; panels leave out what isn't given. */
export interface ImageActionProps {
  readonly imagePreview: string;
  readonly currentMaterialId?: string | null;
  readonly imageName?: string;
  readonly onOpenEdit?: () => void;
  readonly onSaveEdit?: () => void;
  readonly onExportPng?: () => void;
  readonly onOpenVectorize?: () => void;
  readonly onOpenBasicEdit?: (url: string, id: string, displayName?: string | null) => void;
  readonly onOpenAIEditDialog?: (
    url: string,
    id: string,
    editSetId?: string | null,
    displayName?: string | null,
  ) => void;
  readonly onOpenSegment?: () => void;
  readonly onOpenUpscale?: () => void;
}

const FILE_ACTIONS = ['open', 'save', 'export', 'vectorize'] as const;
const AI_ACTIONS = ['repaint', 'segment', 'upscale'] as const;
type ActionId = (typeof FILE_ACTIONS)[number] | (typeof AI_ACTIONS)[number] | 'edit';

export interface ImageAction {
  readonly id: ActionId;
  readonly label: string;
  /** In the toolbar's menu. */
  readonly shortLabel: string;
  readonly run: () => void;
}

export interface ImageActions {
  readonly file: readonly ImageAction[];
  readonly edit: ImageAction | null;
  readonly ai: readonly ImageAction[];
}

/** One list for toolbar and context menu. It stays the same, whatever functions come in, while it offers the same. */
export function useImageActions(props: ImageActionProps): ImageActions {
  const { t } = useLanguage();
  const handlers = collectHandlers(props);
  const runNewest = useStableCallback((id: ActionId) => handlers[id]?.());
  const offered = [...FILE_ACTIONS, 'edit' as const, ...AI_ACTIONS].filter((id) => handlers[id]).join();

  return useMemo(() => {
    const { fileMenu } = t.iconGenerator.preview;
    const { contextMenu, shortRepaint } = t.aiEdit;
    const labels: Readonly<Record<ActionId, readonly [label: string, shortLabel?: string]>> = {
      open: [fileMenu.openEdit],
      save: [fileMenu.saveEdit],
      export: [fileMenu.exportPng],
      vectorize: [t.vectorize.fileMenu.title],
      edit: [t.basicEdit.shortTitle],
      repaint: [contextMenu.repaint, shortRepaint],
      segment: [t.segment.contextMenuTitle, t.segment.shortTitle],
      upscale: [t.upscale.contextMenuTitle],
    };
    const list = (ids: readonly ActionId[]) =>
      ids
        .filter((id) => offered.split(',').includes(id))
        .map((id): ImageAction => {
          const [label, shortLabel = label] = labels[id];
          return { id, label, shortLabel, run: () => runNewest(id) };
        });
    return { file: list(FILE_ACTIONS), edit: list(['edit'])[0] ?? null, ai: list(AI_ACTIONS) };
  }, [t, offered, runNewest]);
}

/** Edits need an image that is a known material. */
function collectHandlers(props: ImageActionProps): Partial<Record<ActionId, () => void>> {
  const { imagePreview: url, currentMaterialId: id, imageName, onOpenBasicEdit, onOpenAIEditDialog } = props;
  const file = {
    open: props.onOpenEdit,
    save: props.onSaveEdit,
    export: props.onExportPng,
    vectorize: props.onOpenVectorize,
  };
  if (!id) return file;
  return {
    ...file,
    edit: onOpenBasicEdit && (() => onOpenBasicEdit(url, id, imageName)),
    repaint: onOpenAIEditDialog && (() => onOpenAIEditDialog(url, id, undefined, imageName)),
    segment: props.onOpenSegment,
    upscale: props.onOpenUpscale,
  };
}
