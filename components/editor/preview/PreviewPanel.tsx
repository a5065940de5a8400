import { useState } from 'react';
import { EmptyState } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { EditorFileMenu } from '../edit-files/EditorFileMenu';
import { ImagePreview, type ImagePreviewProps } from './ImagePreview';
import type { PreviewMode } from './PreviewToolbar';

export interface PreviewPanelProps extends Omit<ImagePreviewProps, 'imagePreview' | 'mode' | 'onModeChange'> {
  readonly imagePreview: string | null;
}

/** The current image with its style, either live or as rendered by the compositor. */
export function PreviewPanel({ imagePreview, ...props }: PreviewPanelProps) {
  const { noPreview, selectImage } = useLanguage().t.iconGenerator.preview.emptyState;
  const [mode, setMode] = useState<PreviewMode>('css');
  if (imagePreview) {
    return <ImagePreview {...props} imagePreview={imagePreview} mode={mode} onModeChange={setMode} />;
  }
  return (
    <div className="relative h-full">
      {!props.hideFileMenu && (
        <div className="absolute top-2.5 left-4">
          <EditorFileMenu imagePreview={null} onOpenEdit={props.onOpenEdit} />
        </div>
      )}
      <EmptyState className="h-full" title={noPreview} description={selectImage} />
    </div>
  );
}
