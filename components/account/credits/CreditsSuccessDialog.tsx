import { Check, TriangleAlert } from 'lucide-react';
import { useEffect } from 'react';
import { openSupportPortal } from '@/client/account/support-portal';
import { Button, Dialog, DialogContent, DialogTitle, Keylines, Spinner } from '@/components/ui';
import { useLabelTexts, useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { useUiStore } from '@/stores/ui';
import { celebrate } from './celebrate';
import { type PurchaseStatus, usePurchaseCheck } from './use-purchase-check';

/** Shows whether a purchase has been credited. Parameters in the page's URL open the dialog. */
export function CreditsSuccessDialog() {
  const { verifying, success, failed } = useLanguage().t.credits.successDialog;
  const { paymentStatus } = useLabelTexts();
  const { isOpen, status, amount, close } = usePurchaseCheck();

  useEffect(() => {
    if (!isOpen || status !== 'success') return;
    // "Start Creating" should lead back to the editor, not to the dialog that sold the credits.
    useUiStore.getState().closeDialog('credits');
    return celebrate();
  }, [isOpen, status]);

  const thanks = amount ? success.description.replace('{credits}', String(amount / 100)) : success.descriptionNoAmount;
  const texts = {
    verifying: { title: verifying.title, description: verifying.description },
    success: { title: success.title, description: thanks },
    failed: { title: failed.title, description: failed.description },
  }[status];
  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && close()}>
      <DialogContent
        aria-describedby={undefined}
        className="z-(--z-over-dialog) min-h-82 max-w-90 grid-rows-[auto_1fr_auto] justify-items-center text-center"
        overlayClassName="z-(--z-over-dialog)"
        onPointerDownOutside={(event) => status === 'verifying' && event.preventDefault()}
      >
        <DialogTitle className="sr-only">{paymentStatus}</DialogTitle>
        <StatusIcon status={status} />
        <div role="status">
          <h2 className="font-semibold text-fg text-title">{texts.title}</h2>
          <p className="mx-auto mt-1 max-w-60 text-pretty text-body text-fg-muted">{texts.description}</p>
        </div>
        {status === 'success' && (
          <Button variant="primary" size="lg" className="w-full" onClick={close}>
            {success.startCreating}
          </Button>
        )}
        {status === 'failed' && (
          <div className="grid w-full grid-cols-2 gap-2">
            <Button size="lg" onClick={() => void openSupportPortal()}>
              {failed.contactSupport}
            </Button>
            <Button variant="primary" size="lg" onClick={close}>
              {failed.close}
            </Button>
          </div>
        )}
      </DialogContent>
    </Dialog>
  );
}

/** An app icon in the making: construction lines while verifying, filled once paid. */
function StatusIcon({ status }: { readonly status: PurchaseStatus }) {
  return (
    <span
      className={cn(
        'relative mt-4 flex size-24 items-center justify-center rounded-[22px] transition-colors duration-300',
        status === 'success' && 'bg-primary text-on-primary [&>svg:first-child]:text-on-primary',
        status === 'failed' && 'text-warning [&>svg:first-child]:text-fg-muted',
        status === 'verifying' && 'text-primary',
      )}
    >
      <Keylines />
      <span className="absolute">
        {status === 'verifying' && <Spinner className="size-7" />}
        {status === 'success' && <Check className="size-11" strokeWidth={3} />}
        {status === 'failed' && <TriangleAlert className="size-7" />}
      </span>
    </span>
  );
}
