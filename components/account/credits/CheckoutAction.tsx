import { ArrowUpRight } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { Button, Tooltip } from '@/components/ui';
import { ARE_PAYMENTS_DISABLED } from '@/config/credit-products';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { type CreditPackage, getCreditPackageProductId } from '@/lib/billing/credit-packages';
import { createUniqueId } from '@/lib/utils/random-token';
import { type PageUser, useSessionUser } from '@/stores/session';
import { CheckoutTrigger } from './CheckoutTrigger';
import type { PopupOrder } from './popup-checkout';
import type { PopupCheckout } from './use-popup-checkout';

interface CheckoutActionProps {
  readonly selected: CreditPackage;
  readonly popup: PopupCheckout;
}

export function CheckoutAction({ selected, popup }: CheckoutActionProps) {
  const { button, errors } = useLanguage().t.credits.topup;
  const user = useSessionUser();
  const productId = useMemo(() => getCreditPackageProductId(selected), [selected]);
  // An opened checkout keeps its id because it may still be paid later. The next one needs a new id.
  const [opened, setOpened] = useState(0);
  // A new id for each package and each checkout
  const checkoutId = useMemo(createUniqueId, [selected.id, opened]);

  if (ARE_PAYMENTS_DISABLED) return <Disabled label={button.continueToCheckout} reason={errors.paymentsPaused} />;
  if (selected.price === undefined) {
    return <Disabled label={button.unavailable} reason={errors.priceUnavailableTooltip} />;
  }
  if (!productId) return <Disabled label={button.continueToCheckout} reason={errors.configError} />;

  const order = describeOrder(selected, productId, checkoutId, user);
  const price = `$${selected.price.toFixed(2)}`;
  const checkoutButton = (
    <Button variant="primary" size="action" hasCooldown aria-description={price}>
      {button.continueToCheckout}
      <ArrowUpRight />
    </Button>
  );
  if (isDesktopRuntime()) {
    return (
      <CheckoutTrigger
        {...order}
        checkoutId={checkoutId}
        paymentKind="credits"
        onOpened={() => setOpened((count) => count + 1)}
      >
        {checkoutButton}
      </CheckoutTrigger>
    );
  }
  const startPopup = () => {
    if (!user?.id) return popup.setError(errors.configError);
    const id = createUniqueId();
    const successUrl = `${location.origin}/credits/success?checkout_id=${encodeURIComponent(id)}`;
    popup.start(id, { ...describeOrder(selected, productId, id, user), successUrl });
  };
  return (
    <Button
      variant="primary"
      size="action"
      hasCooldown
      aria-description={price}
      busy={popup.isVerifying}
      disabled={popup.isVerifying}
      onClick={startPopup}
    >
      {popup.isVerifying ? button.processing : button.continueToCheckout}
    </Button>
  );
}

function describeOrder(
  { id, credits }: CreditPackage,
  productId: string,
  checkoutId: string,
  user: PageUser | null,
): Omit<PopupOrder, 'successUrl'> {
  const userId = user?.id ?? '';
  return {
    productId,
    referenceId: userId,
    customer: { email: user?.email ?? '', name: user?.name ?? '' },
    metadata: {
      referenceId: userId,
      userId,
      packageId: id,
      packageName: `${credits} Credits`,
      credits,
      checkoutId,
    },
  };
}

function Disabled({ label, reason }: { readonly label: ReactNode; readonly reason: string }) {
  return (
    <Tooltip content={reason} side="top">
      {/* A disabled button gets no pointer events. */}
      <span className="block">
        <Button variant="primary" size="action" disabled>
          {label}
        </Button>
      </span>
    </Tooltip>
  );
}
