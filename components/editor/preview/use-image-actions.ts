import { useLanguage } from '@/i18n';

/** What can be done with the current image; panels leave out what isn't given. */
export interface ImageActionProps {
  readonly imagePreview: string | null;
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

export interface ImageAction {
  readonly id: 'open' | 'save' | 'export' | 'vectorize' | 'edit' | 'repaint' | 'segment' | 'upscale';
  readonly label: string;
  /** In the toolbar's menu, where it differs. */
  readonly shortLabel?: string;
  readonly run: () => void;
}

export interface ImageActions {
  readonly file: readonly ImageAction[];
  readonly edit: ImageAction | null;
  readonly ai: readonly ImageAction[];
}

/** One list for toolbar and context menu. Edits need an image that is a known material. */
export function useImageActions(props: ImageActionProps): ImageActions {
  const { t } = useLanguage();
  const { fileMenu } = t.iconGenerator.preview;
  const { imagePreview: url, currentMaterialId: id, imageName, onOpenBasicEdit, onOpenAIEditDialog } = props;
  const file = [
    ...offer('open', fileMenu.openEdit, props.onOpenEdit),
    ...offer('save', fileMenu.saveEdit, props.onSaveEdit),
    ...offer('export', fileMenu.exportPng, props.onExportPng),
    ...offer('vectorize', t.vectorize.fileMenu.title, props.onOpenVectorize),
  ];
  if (!url || !id) return { file, edit: null, ai: [] };
  const [edit = null] = offer(
    'edit',
    t.basicEdit.shortTitle,
    onOpenBasicEdit && (() => onOpenBasicEdit(url, id, imageName)),
  );
  const { contextMenu, shortRepaint } = t.aiEdit;
  return {
    file,
    edit,
    ai: [
      ...offer(
        'repaint',
        contextMenu.repaint,
        onOpenAIEditDialog && (() => onOpenAIEditDialog(url, id, undefined, imageName)),
        shortRepaint,
      ),
      ...offer('segment', t.segment.contextMenuTitle, props.onOpenSegment, t.segment.shortTitle),
      ...offer('upscale', t.upscale.contextMenuTitle, props.onOpenUpscale),
    ],
  };
}

function offer(
  id: ImageAction['id'],
  label: string,
  run: (() => void) | undefined,
  shortLabel?: string,
): [ImageAction] | [] {
  // Without the event that started it.
  return run ? [{ id, label, shortLabel, run: () => run() }] : [];
}
