import { captureAccount } from '@/client/account/account-scope';
import { startBrowserSignIn } from '@/client/account/browser-sign-in';
import {
  type AiJobImage,
  getCurrentImage,
  prepareCurrentMaterialForAiJob,
  prepareDesktopMaterialForAiJob,
} from '@/client/materials/cloud-images';
import { MATERIAL_STORED_EVENT } from '@/client/materials/material-events';
import { isPageCovered } from '@/client/page/covered';
import type { ToolImage } from '@/components/materials';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { UiDictionary } from '@/i18n';
import { CLOUD_KINDS } from '@/lib/materials/kinds';
import { useCreditsStore } from '@/stores/credits';
import { useEditorStore } from '@/stores/editor';
import { getSessionUserId, isSessionLoading } from '@/stores/session';
import { type ToastHandle, toast } from '@/stores/toast';
import { useUiStore } from '@/stores/ui';
import { type ImageToolId, imageTools } from './image-tools';

/** Most images are uploaded already, or within this time, and need no notice. */
const NOTICE_DELAY_MS = 500;

let clicks = 0;

/** The URL of the editor's image at the last click. Changes when the account stores that image. */
let awaitedUrl: string | null = null;
window.addEventListener(MATERIAL_STORED_EVENT, ({ detail }) => {
  if (detail.formerUrl === awaitedUrl) awaitedUrl = detail.url;
});

/**
 * Opens the tool's dialog, unless a sign-in or credits are missing. Without `image`, uses the editor's image. An upload
 * may take long: the dialog doesn't open if the user has turned to something else in the meantime.
 */
export async function openImageTool(id: ImageToolId, t: UiDictionary, image?: ToolImage): Promise<void> {
  const { needs, uploadErrorTexts, open } = imageTools[id];
  if (needs !== 'nothing' && !requireSignIn()) return;
  const isAwaited = watchUser();
  if (needs === 'credits') {
    await useCreditsStore.getState().fetchBalance();
    const { balance, error } = useCreditsStore.getState();
    if (balance === null && !error) {
      toast({ title: t.common.error, description: t.errors.unauthorized, variant: 'destructive' });
      return;
    }
    if ((balance ?? 0) <= 0) {
      if (isAwaited()) useUiStore.getState().openDialog('topup');
      return;
    }
  }
  const jobImage = image && (await toJobImage(image));
  try {
    const ready = uploadErrorTexts
      ? await showUpload(prepareForService(jobImage), t.aiEdit.uploading)
      : (jobImage ?? getCurrentImage());
    if (ready && isAwaited()) open({ ...ready, editSetId: image?.editSetId || null });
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

/** Returns a function that tells whether the user is still waiting for the tool. */
function watchUser(): () => boolean {
  clicks += 1;
  const click = clicks;
  const account = captureAccount();
  const wasCovered = isPageCovered(); // by the library, which the user may close while waiting
  awaitedUrl = useEditorStore.getState().currentSourceImageUrl;
  return () => {
    const isSameImage = useEditorStore.getState().currentSourceImageUrl === awaitedUrl;
    return account.isCurrent() && click === clicks && isSameImage && (wasCovered || !isPageCovered());
  };
}

const prepareForService = (image: AiJobImage | undefined) =>
  image ? prepareDesktopMaterialForAiJob(image) : prepareCurrentMaterialForAiJob();

async function showUpload<Result>(upload: Promise<Result>, title: string): Promise<Result> {
  let notice: ToastHandle | undefined;
  const timer = setTimeout(() => {
    notice = toast({ title, duration: Number.POSITIVE_INFINITY });
  }, NOTICE_DELAY_MS);
  try {
    return await upload;
  } finally {
    clearTimeout(timer);
    notice?.dismiss();
  }
}

async function toJobImage({ id, imageUrl, type, displayName }: ToolImage): Promise<AiJobImage> {
  // The AI panel doesn't know the names of images that a tool has made.
  const copy = await getDesktopBridge()
    ?.sync.getMaterialByRemoteId(id)
    .catch(() => null);
  return {
    imageUrl,
    imageId: id,
    sourceType: CLOUD_KINDS[type].sourceType,
    displayName: copy?.displayName || displayName || null,
  };
}

/** Whether the user is signed in. Starts the sign-in if not. */
function requireSignIn(): boolean {
  if (getSessionUserId() !== null) return true;
  if (!isSessionLoading()) startBrowserSignIn();
  return false;
}
