import { EmptyState } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { ICONSET_TEXTS } from './iconset-texts';

export interface IconSetWorkspaceProps {
  /** False while another workspace is shown. */
  readonly active?: boolean;
  /** Elements elsewhere in the window, for the tabs and the library. */
  readonly headerTarget?: HTMLElement | null;
  readonly sidebarTarget?: HTMLElement | null;
  readonly tabsInPreview?: boolean;
  readonly userId: string | null;
  readonly onSignIn: () => void;
  readonly onCredits?: () => void;
}

/** The place of the icon sets. Until they can be made it says so. */
export function IconSetWorkspace(_props: IconSetWorkspaceProps) {
  const { language, t } = useLanguage();
  return (
    <EmptyState
      className="flex-1"
      title={ICONSET_TEXTS[language].mode}
      description={t.landing.downloadPage.hero.comingSoonButton}
    />
  );
}
