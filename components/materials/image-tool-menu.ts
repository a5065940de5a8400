// The entries of an image's menu that edit it. They come from outside: the tools build on this area.
import type { CloudMaterialKind } from '@/desktop/shared/materials';

/** An image in a list; what the lists of materials and results hold will do as it is. */
export interface ToolImage {
  readonly id: string;
  readonly imageUrl: string;
  readonly type: CloudMaterialKind;
  readonly displayName?: string | null;
  readonly editSetId?: string | null;
}

export interface ImageToolMenuItemsProps {
  /** The editor's when absent. */
  readonly image?: ToolImage;
  /** The menu's, for its submenu. */
  readonly zIndex?: number;
}
