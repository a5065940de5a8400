import { useMemo } from 'react';
import type { MaterialDialogOpeners } from '@/components/materials';
import { useLanguage } from '@/i18n';
import { createImageDialogOpeners } from './image-dialogs';
import { AIEditDialog, BasicEditDialog, SegmentDialog, UpscaleDialog, VectorizeDialog } from './later-dialogs';
import type { EditorAccount } from './use-editor-account';

export interface ImageDialogs {
  /** For panels that show materials. */
  readonly ofMaterials: MaterialDialogOpeners;
  /** For the image in the editor. */
  readonly ofCurrentImage: {
    readonly onOpenBasicEdit?: (url: string, id: string, displayName?: string | null) => void;
    readonly onOpenVectorize?: () => void;
    readonly onOpenSegment?: () => void;
    readonly onOpenUpscale?: () => void;
  };
}

/** Opens those image dialogs that this build has. */
export function useImageDialogs({ requireSignIn }: EditorAccount, openTopup: () => void): ImageDialogs {
  const errorTitle = useLanguage().t.common.error;
  return useMemo(() => {
    const open = createImageDialogOpeners({ requireSignIn, openTopup, errorTitle });
    return {
      ofMaterials: {
        onOpenAIEditDialog: AIEditDialog ? open.aiEdit : undefined,
        onOpenBasicEditDialog: BasicEditDialog ? open.basicEdit : undefined,
        onOpenSegment: SegmentDialog ? open.segment : undefined,
        onOpenUpscaleDialog: UpscaleDialog ? open.upscale : undefined,
      },
      ofCurrentImage: {
        onOpenBasicEdit: BasicEditDialog ? open.basicEdit : undefined,
        onOpenVectorize: VectorizeDialog ? open.vectorizeCurrent : undefined,
        onOpenSegment: SegmentDialog ? open.segmentCurrent : undefined,
        onOpenUpscale: UpscaleDialog ? open.upscaleCurrent : undefined,
      },
    };
  }, [requireSignIn, openTopup, errorTitle]);
}
