// What sets the kinds of images apart. A new kind is a row here: whoever chooses by kind asks these tables.
import type { CloudMaterialKind, DesktopMaterial, MaterialKind } from '@/desktop/shared/materials';

interface CloudKindTraits {
  /** Where the service keeps such images. */
  readonly address: string;
  /** Made by a model: the editor and the history name such images in fields of their own. */
  readonly isGenerated: boolean;
  /** What orders call it. */
  readonly sourceType: 'uploaded' | 'ai_generated';
  readonly fileName: string;
}

export const CLOUD_KINDS: Readonly<Record<CloudMaterialKind, CloudKindTraits>> = {
  ai: { address: '/api/ai/generate', isGenerated: true, sourceType: 'ai_generated', fileName: 'ai-generated' },
  uploaded: { address: '/api/upload', isGenerated: false, sourceType: 'uploaded', fileName: 'material' },
};

interface DeviceKindTraits {
  /** As what the account gets it. */
  readonly cloudKind: CloudMaterialKind;
  /** The user's own picture: it leaves this device only if they allow that. */
  readonly isPrivate: boolean;
}

export const DEVICE_KINDS: Readonly<Record<MaterialKind, DeviceKindTraits>> = {
  ai: { cloudKind: 'ai', isPrivate: false },
  uploaded: { cloudKind: 'uploaded', isPrivate: true },
  export: { cloudKind: 'uploaded', isPrivate: true },
};

export const isCloudKind = (value: unknown): value is CloudMaterialKind =>
  typeof value === 'string' && Object.hasOwn(CLOUD_KINDS, value);

/** Of records that others have written. */
export const readCloudKind = (value: unknown): CloudMaterialKind => (isCloudKind(value) ? value : 'uploaded');

/** An image that a model made stays one, whatever the account took it for. */
export function desktopMaterialKind({ kind, remoteKind }: Pick<DesktopMaterial, 'kind' | 'remoteKind'>) {
  const { cloudKind } = DEVICE_KINDS[kind];
  return CLOUD_KINDS[cloudKind].isGenerated ? cloudKind : (remoteKind ?? cloudKind);
}

/** The file of an image that has no name of its own. */
export const nameCloudImage = (kind: CloudMaterialKind, id: string): string =>
  `${CLOUD_KINDS[kind].fileName}-${id}.png`;

/** The editor's fields for the id of its image. */
export const toEditorImageIds = (id: string, kind: CloudMaterialKind) => ({
  currentSourceImageId: CLOUD_KINDS[kind].isGenerated ? null : id,
  currentAiImageId: CLOUD_KINDS[kind].isGenerated ? id : null,
});
