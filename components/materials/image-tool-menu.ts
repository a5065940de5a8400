// The menu items that edit an image. They are passed in as a component because the tools depend on this folder.
import type { CloudMaterialKind } from '@/desktop/shared/materials';

/** An image in a list. Items of the lists of materials and results can be passed as they are. */
export interface ToolImage {
  readonly id: string;
  readonly imageUrl: string;
  readonly type: CloudMaterialKind;
  readonly displayName?: string | null;
  readonly editSetId?: string | null;
}

export interface ImageToolMenuItemsProps {
  /** Defaults to the editor's image. */
  readonly image?: ToolImage;
  /** The menu's z-index, for its submenu. */
  readonly zIndex?: number;
}
