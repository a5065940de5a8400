/*
 * Shows one of two variants in a bar of the same height. Ordinary users see their remaining number
 * and a button that creates a code at once; system users have no quota, and their button opens or
 * closes the form instead.
 */
import { Infinity as InfinityIcon, Plus } from 'lucide-react';
import type { InvitationList } from '@/client/account/invitation-codes';
import { Button } from '@/components/ui';
import { useLanguage } from '@/i18n';

/**
 * The names match those returned by the invitations hook, so the dialog can spread its result into
 * the panel.
 */
export interface QuotaPanelProps extends Pick<InvitationList, 'stats' | 'isSystemUser'> {
  readonly isLoading: boolean;
  readonly isGenerating: boolean;
  readonly isFormShown: boolean;
  readonly onToggleForm: () => void;
  readonly onGenerate: () => void;
}

/** Shows how many codes the user may still create, and the button that creates one. */
export function QuotaPanel({ isSystemUser, ...props }: QuotaPanelProps) {
  return (
    <section className="flex h-14 items-center gap-2 rounded-card bg-well px-4 text-fg-muted text-ui">
      {isSystemUser ? <NoQuota {...props} /> : <Quota {...props} />}
    </section>
  );
}

type PartProps = Omit<QuotaPanelProps, 'isSystemUser'>;

function NoQuota({ isLoading, isGenerating, isFormShown, onToggleForm }: PartProps) {
  const { dialog, generate } = useLanguage().t.invitation;
  return (
    <>
      <InfinityIcon className="size-5 text-fg" />
      <span className="flex-1">{dialog.unlimited}</span>
      <Button size="lg" disabled={isGenerating || isLoading} aria-expanded={isFormShown} onClick={onToggleForm}>
        {isFormShown ? generate.reusable : generate.button}
      </Button>
    </>
  );
}

/**
 * A dash stands in for the number while loading, since the initial 0 would look like a used-up
 * quota. With 1 code left, the reload after creation brings the number to 0 while the button is
 * still busy; it becomes disabled once generating ends.
 */
function Quota({ stats: { remaining }, isLoading, isGenerating, onGenerate }: PartProps) {
  const { dialog, generate } = useLanguage().t.invitation;
  return (
    <>
      <strong className="font-semibold text-fg text-title tabular-nums">{isLoading ? '—' : remaining}</strong>
      <span className="flex-1">{dialog.remaining}</span>
      <Button
        variant="primary"
        size="lg"
        icon={<Plus />}
        busy={isGenerating}
        disabled={isLoading || (remaining <= 0 && !isGenerating)}
        onClick={onGenerate}
      >
        {isGenerating ? generate.generating : generate.button}
      </Button>
    </>
  );
}
