/** Opens the dialogs that work on one image. Those that use the service see to it first that it knows the image. */

import {
  type AiJobImage,
  prepareCurrentMaterialForAiJob,
  prepareDesktopMaterialForAiJob,
} from '@/client/materials/cloud-images';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { useCreditsStore } from '@/stores/credits';
import { useEditorStore } from '@/stores/editor';
import { toast } from '@/stores/toast';
import { type ImageSourceType, useUiStore } from '@/stores/ui';

export interface ImageDialogGates {
  /** Starts signing in when it answers no. */
  readonly requireSignIn: () => boolean;
  readonly openTopup: () => void;
  /** The toast's title. */
  readonly errorTitle: string;
}

export function createImageDialogOpeners({ requireSignIn, openTopup, errorTitle }: ImageDialogGates) {
  const ui = useUiStore.getState();

  /** Null when the image can't be made known to the service: then the user has been told. */
  const prepare = async (work: string, tag: string, find: () => Promise<AiJobImage | null>) => {
    try {
      return await find();
    } catch (error) {
      console.error(`[Desktop] Failed to prepare ${tag}:`, error);
      toast({
        title: errorTitle,
        description: `Failed to sync this material before ${work}.`,
        variant: 'destructive',
      });
      return null;
    }
  };

  return {
    aiEdit: async (imageUrl: string, imageId: string, setId?: string | null, displayName?: string | null) => {
      if (!requireSignIn() || !(await hasCredits(openTopup))) return;
      const image = await prepare('editing', 'material before AI edit', () =>
        prepareDesktopMaterialForAiJob({
          imageUrl,
          imageId,
          sourceType: 'ai_generated',
          displayName: displayName || null,
        }),
      );
      if (image) ui.openAIEditDialog(image.imageUrl, image.imageId, setId || null, displayName || null);
    },

    basicEdit: (imageUrl: string, imageId: string, displayName?: string | null) =>
      ui.openBasicEditDialog(imageUrl, imageId, displayName || null),

    vectorizeCurrent: () => {
      const editor = useEditorStore.getState();
      const imageId = editor.currentSourceImageId || editor.currentAiImageId;
      const displayName = editor.uploadedImages[editor.currentImageIndex]?.displayName || null;
      if (editor.currentSourceImageUrl && imageId) {
        ui.openVectorizeDialog(editor.currentSourceImageUrl, imageId, displayName);
      }
    },

    segmentCurrent: async () => {
      if (!requireSignIn()) return;
      const image = await prepare(
        'segmentation',
        'current material before segmentation',
        prepareCurrentMaterialForAiJob,
      );
      if (image) ui.openSegmentDialog(image.imageUrl, image.imageId, null, image.sourceType);
    },

    upscaleCurrent: async () => {
      if (!requireSignIn()) return;
      const image = await prepare('upscaling', 'current material before upscale', prepareCurrentMaterialForAiJob);
      if (image) ui.openUpscaleDialog(image.imageUrl, image.imageId, image.sourceType, image.displayName);
    },

    segment: async (imageUrl: string, imageId: string, kind: CloudMaterialKind) => {
      if (!requireSignIn()) return;
      const given = { imageUrl, imageId, sourceType: toSourceType(kind), displayName: null };
      const image = await prepare('segmentation', 'material before segmentation', () =>
        prepareDesktopMaterialForAiJob(given),
      );
      if (image) ui.openSegmentDialog(image.imageUrl, image.imageId, null, image.sourceType);
    },

    upscale: async (imageUrl: string, imageId: string, kind: CloudMaterialKind, displayName?: string | null) => {
      if (!requireSignIn()) return;
      const given = { imageUrl, imageId, sourceType: toSourceType(kind), displayName: displayName || null };
      const image = await prepare('upscaling', 'material before upscaling', () =>
        prepareDesktopMaterialForAiJob(given),
      );
      if (image) ui.openUpscaleDialog(image.imageUrl, image.imageId, image.sourceType, image.displayName);
    },
  };
}

const toSourceType = (kind: CloudMaterialKind): ImageSourceType => (kind === 'ai' ? 'ai_generated' : 'uploaded');

/** Without credits the way leads to buying some. */
async function hasCredits(openTopup: () => void): Promise<boolean> {
  await useCreditsStore.getState().fetchBalance();
  const { balance } = useCreditsStore.getState();
  if (balance !== null && balance > 0) return true;
  openTopup();
  return false;
}
