import {
  ArrowUpRight,
  ChevronRight,
  CircleQuestionMark,
  FileText,
  GraduationCap,
  type LucideIcon,
  ShieldCheck,
} from 'lucide-react';
import type { MouseEvent } from 'react';
import { resetTutorialState } from '@/client/onboarding/tutorial-completion';
import { getDesktopBridge, getDesktopPublicUrl } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { localizePath } from '@/i18n/localize-path';
import { toast } from '@/stores/toast';
import { SettingsTab } from './SettingsTab';

/** Leaves time for the dialog to close. */
const TUTORIAL_DELAY_MS = 300;

interface AboutTabProps {
  readonly onClose: () => void;
  readonly onRestartTutorial?: () => void;
}

export function AboutTab({ onClose, onRestartTutorial }: AboutTabProps) {
  const { language, t } = useLanguage();
  const { about } = t.userSettings;
  const restartTutorial = () => {
    resetTutorialState();
    onClose();
    setTimeout(() => onRestartTutorial?.(), TUTORIAL_DELAY_MS);
  };
  const faqPath = localizePath('/#faq', language);
  /** The FAQ is on the site's home page, whose path would open the application's own first page. */
  const openFaq = (event: MouseEvent) => {
    const bridge = getDesktopBridge();
    if (!bridge) return;
    event.preventDefault();
    bridge.app.openExternal(getDesktopPublicUrl(faqPath)).catch((error) => {
      console.warn('Failed to open the FAQ:', error);
      toast({ variant: 'destructive', title: t.errors.generic });
    });
  };

  return (
    <SettingsTab className="gap-2">
      {onRestartTutorial && (
        <button type="button" className={ROW} onClick={restartTutorial}>
          <RowContent
            icon={GraduationCap}
            title={t.tutorial.restartTutorial}
            description={t.tutorial.restartTutorialDescription}
          />
          <ChevronRight className="size-4 shrink-0 text-fg-muted" />
        </button>
      )}
      <PageLink
        href="/privacy-policy"
        icon={ShieldCheck}
        title={about.privacyPolicy}
        description={about.privacyPolicyDescription}
      />
      <PageLink
        href="/terms-of-service"
        icon={FileText}
        title={about.termsOfService}
        description={about.termsOfServiceDescription}
      />
      <PageLink
        href={faqPath}
        icon={CircleQuestionMark}
        title={about.faq}
        description={about.faqDescription}
        onClick={openFaq}
      />
    </SettingsTab>
  );
}

const ROW =
  'flex w-full shrink-0 items-center gap-3 rounded-card bg-well px-3 py-2.5 text-left transition-colors hover:bg-control-hover';

interface RowContentProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly description: string;
}

function RowContent({ icon: Icon, title, description }: RowContentProps) {
  return (
    <>
      <Icon className="size-4 shrink-0 text-fg-muted" />
      <span className="min-w-0 flex-1">
        <span className="block font-medium text-body text-fg">{title}</span>
        <span className="block text-pretty text-fg-muted text-ui">{description}</span>
      </span>
    </>
  );
}

interface PageLinkProps extends RowContentProps {
  readonly href: string;
  readonly onClick?: (event: MouseEvent) => void;
}

function PageLink({ href, onClick, ...content }: PageLinkProps) {
  return (
    <a href={href} target="_blank" rel="noopener noreferrer" className={ROW} onClick={onClick}>
      <RowContent {...content} />
      <ArrowUpRight className="size-4 shrink-0 text-fg-muted" />
    </a>
  );
}
