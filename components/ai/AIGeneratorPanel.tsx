import { Sparkles } from 'lucide-react';
import { useEffect } from 'react';
import { PanelHeader } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiGeneratorResult } from '@/stores/generator';
import type { ReferenceSelectCallback } from '@/stores/ui';

export interface AIGeneratorPanelProps {
  readonly onImageGenerated: (url: string, data: Blob | null, id: string, displayName?: string | null) => void;
  readonly disabled: boolean;
  readonly isSignedIn: boolean;
  readonly userId: string | null;
  readonly isEmailVerified: boolean;
  readonly initialAIResults: readonly AiGeneratorResult[] | null;
  readonly initialAIResultsUserId: string | null;
  readonly onSignInClick: () => void;
  readonly onOpenMaterialsLibraryForReferences?: (
    initialSelectedUrls: readonly string[],
    callback: ReferenceSelectCallback,
  ) => void;
  readonly onHeightChange: (pixels: number) => void;
  readonly onOpenCreditsDialog?: () => void;
}

const COLLAPSED_HEIGHT = 54;

/** The dock in which icons will be made from words. Until that works it lies folded and says so. */
export function AIGeneratorPanel({ onHeightChange }: AIGeneratorPanelProps) {
  const { ai, landing } = useLanguage().t;
  useEffect(() => onHeightChange(COLLAPSED_HEIGHT), [onHeightChange]);
  return (
    <section className="shrink-0 border-line border-t bg-panel" style={{ height: COLLAPSED_HEIGHT }}>
      <PanelHeader icon={<Sparkles />} title={ai.panelTitle} className="h-full">
        <span className="mr-2 text-fg-faint text-ui">{landing.downloadPage.hero.comingSoonButton}</span>
      </PanelHeader>
    </section>
  );
}
