import { startBrowserSignIn } from '@/client/account/browser-sign-in';
import {
  type AiJobImage,
  getCurrentImage,
  prepareCurrentMaterialForAiJob,
  prepareDesktopMaterialForAiJob,
} from '@/client/materials/cloud-images';
import type { ToolImage } from '@/components/materials';
import type { UiDictionary } from '@/i18n';
import { CLOUD_KINDS } from '@/lib/materials/kinds';
import { useCreditsStore } from '@/stores/credits';
import { getSessionUserId, isSessionLoading } from '@/stores/session';
import { toast } from '@/stores/toast';
import { useUiStore } from '@/stores/ui';
import { type ImageToolId, imageTools } from './image-tools';

/** Opens the tool's dialog, unless a sign-in or credits are missing. Without `image`, uses the editor's image. */
export async function openImageTool(id: ImageToolId, t: UiDictionary, image?: ToolImage): Promise<void> {
  const { needs, uploadErrorTexts, open } = imageTools[id];
  if (needs !== 'nothing' && !requireSignIn()) return;
  if (needs === 'credits') {
    await useCreditsStore.getState().fetchBalance();
    const { balance, error } = useCreditsStore.getState();
    if (balance === null && !error) {
      toast({ title: t.common.error, description: t.errors.unauthorized, variant: 'destructive' });
      return;
    }
    if ((balance ?? 0) <= 0) return useUiStore.getState().openDialog('topup');
  }
  const jobImage = image && toJobImage(image);
  try {
    const ready = uploadErrorTexts ? await prepareForService(jobImage) : (jobImage ?? getCurrentImage());
    if (ready) open({ ...ready, editSetId: image?.editSetId || null });
  } catch (error) {
    const logged = image ? uploadErrorTexts?.log : uploadErrorTexts?.logOfCurrent;
    console.error(`[Desktop] Failed to prepare ${logged}:`, error);
    toast({
      title: t.common.error,
      description: `Failed to sync this material before ${uploadErrorTexts?.toast}.`,
      variant: 'destructive',
    });
  }
}

const prepareForService = (image: AiJobImage | undefined) =>
  image ? prepareDesktopMaterialForAiJob(image) : prepareCurrentMaterialForAiJob();

const toJobImage = ({ id, imageUrl, type, displayName }: ToolImage): AiJobImage => ({
  imageUrl,
  imageId: id,
  sourceType: CLOUD_KINDS[type].sourceType,
  displayName: displayName || null,
});

/** Whether the user is signed in. Starts the sign-in if not. */
function requireSignIn(): boolean {
  if (getSessionUserId() !== null) return true;
  if (!isSessionLoading()) startBrowserSignIn();
  return false;
}
