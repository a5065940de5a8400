/**
 * The tools that act on one image. Every menu that offers them draws from this table, and the editor's `ImageDialogs`
 * shows their dialogs with the props of `dialog-props.ts`.
 *
 * Menus get the rows from `useImageTools`, context menus whole entries from `ImageToolMenuItems`.
 */
import { Brush, ImageUpscale, type LucideIcon, Pencil, Scissors, Spline } from 'lucide-react';
import type { ComponentType } from 'react';
import type { AiJobImage } from '@/client/materials/cloud-images';
import { dialogOnDemand } from '@/components/ui';
import type { UiDictionary } from '@/i18n';
import { useUiStore } from '@/stores/ui';
import type {
  AIEditDialogProps,
  BasicEditDialogProps,
  SegmentDialogProps,
  UpscaleDialogProps,
  VectorizeDialogProps,
} from './dialog-props';

export interface OpenedImage extends AiJobImage {
  readonly editSetId: string | null;
}

export interface ImageTool<Props = never> {
  readonly icon: LucideIcon;
  readonly label: (t: UiDictionary) => string;
  /** In the toolbar above the preview. */
  readonly shortLabel: (t: UiDictionary) => string;
  /** What the tool needs from the service: nothing, an account, or an account with credits. */
  readonly needs: 'nothing' | 'account' | 'credits';
  /**
   * Set for tools that upload the image first. The texts complete the messages for a failed upload, in a toast and in
   * the log. `logOfCurrent` is for the editor's own image.
   */
  readonly uploadErrorTexts?: { readonly toast: string; readonly log: string; readonly logOfCurrent: string };
  readonly dialog: ComponentType<Props>;
  readonly open: (image: OpenedImage) => void;
}

const tool = <Props>(row: ImageTool<Props>) => row;
const ui = useUiStore.getState();

export const imageTools = {
  edit: tool<BasicEditDialogProps>({
    icon: Pencil,
    label: (t) => t.basicEdit.contextMenu.basicEdit,
    shortLabel: (t) => t.basicEdit.shortTitle,
    needs: 'nothing',
    dialog: dialogOnDemand(async () => (await import('./basic-edit/BasicEditDialog')).BasicEditDialog),
    open: ({ imageUrl, imageId, displayName }) => ui.openBasicEditDialog(imageUrl, imageId, displayName),
  }),
  repaint: tool<AIEditDialogProps>({
    icon: Brush,
    label: (t) => t.aiEdit.contextMenu.repaint,
    shortLabel: (t) => t.aiEdit.shortRepaint,
    needs: 'credits',
    uploadErrorTexts: { toast: 'editing', log: 'material before AI edit', logOfCurrent: 'material before AI edit' },
    dialog: dialogOnDemand(async () => (await import('./ai-edit/AIEditDialog')).AIEditDialog),
    open: ({ imageUrl, imageId, editSetId, displayName }) =>
      ui.openAIEditDialog(imageUrl, imageId, editSetId, displayName),
  }),
  segment: tool<SegmentDialogProps>({
    icon: Scissors,
    label: (t) => t.segment.contextMenuTitle,
    shortLabel: (t) => t.segment.shortTitle,
    needs: 'account',
    uploadErrorTexts: {
      toast: 'segmentation',
      log: 'material before segmentation',
      logOfCurrent: 'current material before segmentation',
    },
    dialog: dialogOnDemand(async () => (await import('./segment/SegmentDialog')).SegmentDialog),
    open: ({ imageUrl, imageId, sourceType }) => ui.openSegmentDialog(imageUrl, imageId, null, sourceType),
  }),
  upscale: tool<UpscaleDialogProps>({
    icon: ImageUpscale,
    label: (t) => t.upscale.contextMenuTitle,
    shortLabel: (t) => t.upscale.contextMenuTitle,
    needs: 'account',
    uploadErrorTexts: {
      toast: 'upscaling',
      log: 'material before upscaling',
      logOfCurrent: 'current material before upscale',
    },
    dialog: dialogOnDemand(async () => (await import('./upscale/UpscaleDialog')).UpscaleDialog),
    open: ({ imageUrl, imageId, sourceType, displayName }) =>
      ui.openUpscaleDialog(imageUrl, imageId, sourceType, displayName),
  }),
  vectorize: tool<VectorizeDialogProps>({
    icon: Spline,
    label: (t) => t.vectorize.fileMenu.title,
    shortLabel: (t) => t.vectorize.fileMenu.title,
    needs: 'nothing',
    dialog: dialogOnDemand(async () => (await import('./vectorize/VectorizeDialog')).VectorizeDialog),
    open: ({ imageUrl, imageId, displayName }) => ui.openVectorizeDialog(imageUrl, imageId, displayName),
  }),
} as const;

export type ImageToolId = keyof typeof imageTools;
