// The properties of each kind of image. Code should read these tables rather than compare kinds, so that a new kind
// needs little more than a row here.
import type { CloudMaterialKind, DesktopMaterial, MaterialKind } from '@/desktop/shared/materials';

interface CloudKindTraits {
  /** The service's path for such images. */
  readonly apiPath: string;
  /** Set for images made by a model. The editor and the history store their ids in separate fields. */
  readonly isGenerated: boolean;
  /** The name of the kind in orders. */
  readonly sourceType: 'uploaded' | 'ai_generated';
  readonly fileName: string;
}

export const CLOUD_KINDS: Readonly<Record<CloudMaterialKind, CloudKindTraits>> = {
  ai: { apiPath: '/api/ai/generate', isGenerated: true, sourceType: 'ai_generated', fileName: 'ai-generated' },
  uploaded: { apiPath: '/api/upload', isGenerated: false, sourceType: 'uploaded', fileName: 'material' },
};

interface DeviceKindTraits {
  /** The kind under which the account stores the image. */
  readonly cloudKind: CloudMaterialKind;
  /** Set for the user's own images, which leave this device only with the user's permission. */
  readonly isPrivate: boolean;
}

export const DEVICE_KINDS: Readonly<Record<MaterialKind, DeviceKindTraits>> = {
  ai: { cloudKind: 'ai', isPrivate: false },
  uploaded: { cloudKind: 'uploaded', isPrivate: true },
  export: { cloudKind: 'uploaded', isPrivate: true },
};

export const isCloudKind = (value: unknown): value is CloudMaterialKind =>
  typeof value === 'string' && Object.hasOwn(CLOUD_KINDS, value);

/** Reads the kind from records of unknown origin. */
export const readCloudKind = (value: unknown): CloudMaterialKind => (isCloudKind(value) ? value : 'uploaded');

/** An image made by a model stays one, whichever kind the account has stored. */
export function desktopMaterialKind({ kind, remoteKind }: Pick<DesktopMaterial, 'kind' | 'remoteKind'>) {
  const { cloudKind } = DEVICE_KINDS[kind];
  return CLOUD_KINDS[cloudKind].isGenerated ? cloudKind : (remoteKind ?? cloudKind);
}

/** Returns the file name for an image without a name of its own. */
export const getCloudImageName = (kind: CloudMaterialKind, id: string): string =>
  `${CLOUD_KINDS[kind].fileName}-${id}.png`;

export const toEditorImageIds = (id: string, kind: CloudMaterialKind) => ({
  currentSourceImageId: CLOUD_KINDS[kind].isGenerated ? null : id,
  currentAiImageId: CLOUD_KINDS[kind].isGenerated ? id : null,
});
