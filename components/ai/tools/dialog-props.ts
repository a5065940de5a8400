/** The props that the editor passes to the tools' dialogs. Each is mounted with an image, and unmounted on closing. */
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import type { ImageSourceType } from '@/stores/ui';

interface ImageDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly sourceImageUrl: string;
}

export interface BasicEditDialogProps extends ImageDialogProps {
  readonly sourceImageId?: string | null;
  readonly userId?: string | null;
  readonly canSyncToCloud?: boolean;
  readonly onSaveComplete?: (url: string, id: string) => void;
}

export interface AIEditDialogProps extends ImageDialogProps {
  readonly sourceImageId: string | null;
  readonly editSetId: string | null;
  readonly sourceImageDisplayName: string | null;
  readonly onIterationSelect: (url: string, id: string) => void;
  /** Called when the service has created an edit set for the image, which happens with the first edit. */
  readonly onEditSetCreated?: (editSetId: string) => void;
  readonly onOpenCreditsDialog: () => void;
  readonly isEmailVerified: boolean;
}

export interface VectorizeDialogProps extends ImageDialogProps {
  /** Identifies the image, whose URL may change with each start. */
  readonly sourceImageId?: string | null;
  readonly processingOptions: ProcessingOptions;
  readonly displayName: string | null;
  readonly onOpenCreditsDialog: () => void;
}

export interface SegmentDialogProps extends ImageDialogProps {
  readonly sourceImageId: string | null;
  readonly sourceImageR2Key: string | null;
  readonly sourceType: ImageSourceType;
  readonly existingSetId: string | null;
  readonly onOpenCreditsDialog: () => void;
  readonly onSaveComplete: (url: string, id: string, displayName?: string | null) => void;
}

export interface UpscaleDialogProps extends ImageDialogProps {
  readonly sourceImageId: string;
  readonly sourceType: ImageSourceType;
  readonly displayName: string | null;
  readonly onOpenCreditsDialog: () => void;
  /** `isApplied` is set when the user has chosen the result. */
  readonly onUpscaleComplete: (url: string, id: string, isApplied?: boolean) => void;
}
