import { EmptyState, Logo } from '@/components/ui';
import type { DesktopPlatform } from '@/desktop/shared/status';
import { useLanguage } from '@/i18n';
import type { PlatformPreset } from '@/lib/generator/presets';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import type { AuthConfig } from '@/stores/auth-config';
import type { AiGeneratorResult } from '@/stores/generator';
import type { PageSession } from '@/stores/session';
import type { SubscriptionRecord } from '@/stores/subscription';

export interface IconGeneratorProps {
  readonly initialWorkspaceMode?: 'app-icon' | 'iconset';
  readonly initialPresets: readonly PlatformPreset[];
  readonly session: PageSession | null;
  readonly initialRecentMaterials: readonly LibraryMaterialItem[];
  readonly initialSubscription: SubscriptionRecord | null;
  readonly initialAuthConfig: AuthConfig | null;
  readonly initialAIResults: readonly AiGeneratorResult[] | null;
  readonly desktopPlatform: DesktopPlatform;
}

/** The editor's screen. Its panels are still to come together here. */
export function IconGenerator(_props: IconGeneratorProps) {
  const { emptyState } = useLanguage().t.iconGenerator.preview;
  return (
    <div className="flex h-dvh flex-col">
      <header
        data-testid="editor-header"
        className="flex h-header shrink-0 items-center gap-2.5 border-line border-b px-4"
      >
        <Logo />
        <h1 className="font-semibold text-body">Glimbra</h1>
      </header>
      <main className="flex flex-1 items-center justify-center">
        <EmptyState title={emptyState.noPreview} description={emptyState.selectImage} />
      </main>
    </div>
  );
}
