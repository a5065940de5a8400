import { Wallet } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { onCreditsArrive } from '@/client/account/credit-arrival';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  Notice,
  Spinner,
  useStableCallback,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { CreditPackage } from '@/lib/billing/credit-packages';
import { SUBSCRIPTION_TIERS } from '@/lib/billing/plans';
import { LoadFailure } from '../LoadFailure';
import { useSubscription } from '../use-subscription';
import { CheckoutAction } from './CheckoutAction';
import { PackageGrid } from './PackageGrid';
import { TopUpNotes, TopUpSummary } from './TopUpTexts';
import { useCreditPackages } from './use-credit-packages';
import { usePopupCheckout } from './use-popup-checkout';

export interface CreditTopUpDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Receives the new balance, in hundredths of a credit. */
  readonly onSuccess?: (balance: number) => void | Promise<void>;
  readonly creditPackages?: readonly CreditPackage[];
}

const FOCUS_DELAY_MS = 100;

/** Sells credits as a one-time purchase. The payment itself happens in a browser. */
export function CreditTopUpDialog({ open, onOpenChange, onSuccess, creditPackages }: CreditTopUpDialogProps) {
  const texts = useLanguage().t.credits.topup;
  const { subscription } = useSubscription();
  const hasPaidSubscription = subscription?.status === 'active' && subscription.tier !== SUBSCRIPTION_TIERS.FREE;
  const { packages, isLoading, failure, retry } = useCreditPackages(open, creditPackages);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const selected = packages.find(({ id }) => id === selectedId) ?? packages[0] ?? null;
  const panel = useRef<HTMLDivElement>(null);

  const popup = usePopupCheckout(open);
  const finish = useStableCallback(async (balance: number) => {
    await onSuccess?.(balance);
    onOpenChange(false);
  });
  useEffect(() => (open ? onCreditsArrive((balance) => void finish(balance)) : undefined), [open, finish]);

  useEffect(() => {
    if (!open) return;
    return () => setSelectedId(null);
  }, [open]);
  // Focuses the selected package on each opening and with each new list, unless the user has moved the focus in the
  // meantime.
  useEffect(() => {
    if (!open || !selected) return;
    const focus = () => {
      if (panel.current?.querySelector(':focus')) return;
      panel.current?.querySelector<HTMLElement>(`[data-package-id="${selected.id}"]`)?.focus();
    };
    const timer = setTimeout(focus, FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [open, packages]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        ref={panel}
        className="z-(--z-over-dialog) gap-5"
        overlayClassName="z-(--z-over-dialog)"
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Wallet className="size-4.5 text-fg-muted" />
            {texts.title}
          </DialogTitle>
          <DialogDescription className="text-pretty">{texts.description}</DialogDescription>
        </DialogHeader>
        {isLoading && (
          <div className="flex h-80 items-center justify-center">
            <Spinner className="size-5" />
          </div>
        )}
        {failure !== null && <LoadFailure error={failure} onRetry={retry} />}
        {selected && (
          <>
            <PackageGrid
              packages={packages}
              selectedId={selected.id}
              hasPaidSubscription={hasPaidSubscription}
              onSelect={setSelectedId}
            />
            <TopUpSummary selected={selected} hasPaidSubscription={hasPaidSubscription} />
            <CheckoutAction selected={selected} popup={popup} />
            {popup.isVerifying && <p className="text-pretty text-fg-muted text-ui">{texts.processingHint}</p>}
            {popup.error && <Notice variant="warning">{popup.error}</Notice>}
          </>
        )}
        {!isLoading && <TopUpNotes selected={selected} hasPaidSubscription={hasPaidSubscription} />}
      </DialogContent>
    </Dialog>
  );
}
