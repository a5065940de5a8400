import { Image, LayoutGrid, type LucideIcon, MessagesSquare } from 'lucide-react';
import { ICONSET_TEXTS } from '@/components/iconset';
import { Tooltip } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { LanguageCode } from '@/i18n/languages';
import { cn } from '@/lib/utils/cn';

export type WorkspaceMode = 'app-icon' | 'iconset';
/** The agent isn't a workspace: it has a page of its own. */
export type EditorMode = WorkspaceMode | 'agent';

export interface EditorModeSwitcherProps {
  readonly value: EditorMode;
  readonly onChange: (mode: EditorMode) => void;
  readonly agentEnabled?: boolean;
}

const NAMES: Readonly<Record<LanguageCode, string>> = { en: 'Mode', zh: '模式', ja: 'モード', ko: '모드' };

export function EditorModeSwitcher({ value, onChange, agentEnabled = true }: EditorModeSwitcherProps) {
  const { language, t } = useLanguage();
  const { appIcon, mode } = ICONSET_TEXTS[language];
  const choose = (next: EditorMode) => {
    if (next !== value) onChange(next);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row in every engine
    <div
      role="group"
      aria-label={NAMES[language]}
      data-testid="editor-mode-switcher"
      className="desktop-titlebar-no-drag flex h-control gap-0.5 rounded-control bg-control p-0.5"
    >
      <Mode icon={Image} label={appIcon} isCurrent={value === 'app-icon'} onClick={() => choose('app-icon')} />
      <Mode icon={LayoutGrid} label={mode} isCurrent={value === 'iconset'} onClick={() => choose('iconset')} />
      {agentEnabled && (
        <Mode
          icon={MessagesSquare}
          label={t.agent.header.agent}
          isCurrent={value === 'agent'}
          onClick={() => choose('agent')}
        />
      )}
    </div>
  );
}

interface ModeProps {
  readonly icon: LucideIcon;
  readonly label: string;
  readonly isCurrent: boolean;
  readonly onClick: () => void;
}

function Mode({ icon: Icon, label, isCurrent, onClick }: ModeProps) {
  return (
    <Tooltip content={label}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={isCurrent}
        onClick={onClick}
        className={cn(
          'flex items-center whitespace-nowrap rounded-chip px-2.5 font-medium text-ui transition-colors',
          isCurrent ? 'bg-control-press text-fg' : 'text-fg-muted hover:text-fg',
        )}
      >
        <Icon className="size-4 sm:hidden" />
        <span className="hidden sm:inline">{label}</span>
      </button>
    </Tooltip>
  );
}
