import type { CloudMaterialKind } from '@/desktop/shared/materials';

/** What panels that show materials can open for one of them. Menus leave out what isn't given. */
export interface MaterialDialogOpeners {
  readonly onOpenAIEditDialog?: (
    url: string,
    id: string,
    editSetId?: string | null,
    displayName?: string | null,
  ) => void;
  readonly onOpenBasicEditDialog?: (url: string, id: string, displayName?: string | null) => void;
  readonly onOpenSegment?: (url: string, id: string, kind: CloudMaterialKind) => void;
  readonly onOpenUpscaleDialog?: (
    url: string,
    id: string,
    kind: CloudMaterialKind,
    displayName?: string | null,
  ) => void;
}
