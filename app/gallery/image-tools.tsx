import { Toaster } from '@/app/layout/Toaster';
import { AIWebSocketProvider } from '@/client/ai/AIWebSocketProvider';
import { imageTools } from '@/components/ai';
import { ImageDialogs } from '@/components/editor/screen/ImageDialogs';
import { useEditorAccount } from '@/components/editor/screen/use-editor-account';

import logo from '@/components/ui/logo.svg';
import { showPage } from './show-page';

// For developers: the dialogs that edit an image, at /gallery/image-tools.html. `tool=segment` opens a dialog other
// than "edit", `image=` sets the URL of the image, `language=ja` shows another language.

const searchParams = new URLSearchParams(location.search);

function Dialogs() {
  return (
    <AIWebSocketProvider>
      <ImageDialogs
        account={useEditorAccount(null)}
        onOpenTopup={() => console.info('The credit packages open only in the editor')}
      />
      <Toaster />
    </AIWebSocketProvider>
  );
}

const tool = Object.entries(imageTools).find(([id]) => id === searchParams.get('tool'))?.[1] ?? imageTools.edit;
tool.open({
  imageUrl: searchParams.get('image') ?? logo,
  imageId: 'sample',
  sourceType: 'uploaded',
  displayName: 'Sample',
  editSetId: null,
});
await showPage(Dialogs);
