/** For parts of this area that are on their way. */
import type { ReactNode } from 'react';
import { EmptyState } from '@/components/ui';
import { useLanguage } from '@/i18n';

export function PreviewPanel(_props: Record<string, unknown>) {
  const { noPreview, selectImage } = useLanguage().t.iconGenerator.preview.emptyState;
  return <EmptyState className="h-full" title={noPreview} description={selectImage} />;
}

export function TutorialProvider({ children }: { readonly children: ReactNode }) {
  return children;
}

export function TutorialOverlay() {
  return null;
}

const INACTIVE = { state: { isActive: false }, startTutorial: () => {} };

export const useTutorial = () => INACTIVE;
