import { ArrowRight, Sparkles, Ticket } from 'lucide-react';
import { useState } from 'react';
import { markPopupSeen } from '@/client/onboarding/popup-manager';
import {
  Badge,
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  useIsCompactHeight,
} from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { fillPlaceholders, useLabelTexts, useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { getWelcomeSteps, type WelcomeStep } from './welcome-steps';

export interface WelcomeDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /** Starts the sign-up. Called on the web site only. */
  readonly onLogin: () => void;
  readonly requireInvitation?: boolean;
}

const keepOpen = (event: Event) => event.preventDefault();

/** Introduces new users to the application in four steps. Closes only by its own buttons. */
export function WelcomeDialog({ open, onOpenChange, ...props }: WelcomeDialogProps) {
  const isCompact = useIsCompactHeight();
  const [index, setIndex] = useState(0);
  const [wasOpen, setWasOpen] = useState(open);
  if (open !== wasOpen) {
    setWasOpen(open);
    if (open) setIndex(0);
  }
  return (
    <Dialog open={open} onOpenChange={(isOpening) => isOpening && onOpenChange(true)}>
      <DialogContent
        hideCloseButton
        onOpenAutoFocus={keepOpen}
        onEscapeKeyDown={keepOpen}
        onPointerDownOutside={keepOpen}
        onInteractOutside={keepOpen}
        className={cn('flex w-[95%] max-w-120 flex-col gap-0', isCompact ? 'min-h-110' : 'min-h-125')}
      >
        <WelcomeTour
          isCompact={isCompact}
          index={index}
          onIndexChange={setIndex}
          onDone={() => onOpenChange(false)}
          {...props}
        />
      </DialogContent>
    </Dialog>
  );
}

interface WelcomeTourProps extends Omit<WelcomeDialogProps, 'open' | 'onOpenChange'> {
  readonly isCompact: boolean;
  readonly index: number;
  readonly onIndexChange: (index: number) => void;
  readonly onDone: () => void;
}

function WelcomeTour({
  isCompact,
  index,
  onIndexChange,
  onDone,
  onLogin,
  requireInvitation = false,
}: WelcomeTourProps) {
  const { welcome } = useLanguage().t.onboarding;
  const { actions } = welcome;
  const steps = getWelcomeSteps(welcome);
  const step = steps[index];
  if (!step) return null;
  const isLast = index === steps.length - 1;
  const buttonLook = isCompact ? 'h-10' : 'h-12';

  const finish = () => {
    markPopupSeen('welcome');
    onDone();
  };
  const create = () => {
    finish();
    if (!isDesktopRuntime()) onLogin();
  };

  return (
    <>
      <div key={index} className="flex flex-1 animate-fade-in flex-col">
        <StepHeader step={step} isCompact={isCompact} />
        <Features step={step} isCompact={isCompact} />
      </div>
      {/* Screen readers read the first step as the dialog opens. */}
      <p role="status" className="sr-only">
        {index > 0 && `${step.title}. ${step.description}`}
      </p>
      {isLast ? (
        <Button
          variant="primary"
          size="action"
          className={buttonLook}
          icon={requireInvitation ? <Ticket /> : <Sparkles />}
          onClick={create}
        >
          {requireInvitation ? actions.createIconWithInvitation : actions.createIcon}
        </Button>
      ) : (
        <Button variant="primary" size="action" className={buttonLook} onClick={() => onIndexChange(index + 1)}>
          {index === 0 ? actions.exploreFeatures : actions.continue}
          <ArrowRight />
        </Button>
      )}
      {isLast && !isDesktopRuntime() && (
        <Button variant="ghost" size="lg" className="mt-2" onClick={finish}>
          {requireInvitation ? actions.exploreAsGuestNoInvitation : actions.exploreAsGuest}
        </Button>
      )}
      <StepDots count={steps.length} index={index} onGoBack={onIndexChange} />
      {isLast && <p className="mt-2 text-center text-fg-faint text-meta">{welcome.aiModelFootnote}</p>}
    </>
  );
}

interface StepPartProps {
  readonly step: WelcomeStep;
  readonly isCompact: boolean;
}

function StepHeader({ step, isCompact }: StepPartProps) {
  const Icon = step.icon;
  const logoSize = isCompact ? 'size-9' : 'size-12';
  return (
    <div className="flex flex-col items-center text-center">
      <div
        className={cn('flex items-center justify-center rounded-float bg-control', isCompact ? 'size-14' : 'size-20')}
      >
        {Icon ? (
          <Icon strokeWidth={1.5} className={cn('text-fg-muted', isCompact ? 'size-7' : 'size-9')} />
        ) : (
          <img src="/logo.png" alt="Glimbra" draggable={false} className={logoSize} />
        )}
      </div>
      <div className={cn('flex items-center gap-2', isCompact ? 'mt-3' : 'mt-4')}>
        <DialogTitle className={cn(!isCompact && 'text-display leading-8')}>{step.title}</DialogTitle>
        {step.badge && (
          <Badge variant="outline" className="uppercase">
            {step.badge}
          </Badge>
        )}
      </div>
      <DialogDescription className="mt-1 max-w-96 text-balance">
        {step.description}
        <span className="mt-0.5 block font-medium text-primary">{step.highlight}</span>
      </DialogDescription>
    </div>
  );
}

function Features({ step, isCompact }: StepPartProps) {
  return (
    <ul className={cn('flex flex-1 flex-col justify-center', isCompact ? 'gap-3 py-4' : 'gap-4 py-6')}>
      {step.features.map(({ icon: Icon, title, description }) => (
        <li key={title} className="flex items-center gap-3">
          <span
            className={cn(
              'flex shrink-0 items-center justify-center rounded-card bg-control text-fg-muted',
              isCompact ? 'size-8' : 'size-9',
            )}
          >
            <Icon className="size-4" />
          </span>
          <div className="min-w-0">
            <h3 className="font-medium text-body text-fg">{title}</h3>
            <p className="text-fg-muted text-ui">{description}</p>
          </div>
        </li>
      ))}
    </ul>
  );
}

interface StepDotsProps {
  readonly count: number;
  readonly index: number;
  readonly onGoBack: (index: number) => void;
}

function StepDots({ count, index, onGoBack }: StepDotsProps) {
  const { goToStep } = useLabelTexts();
  return (
    <div className="mt-4 flex justify-center">
      {Array.from({ length: count }, (_, step) => (
        <button
          key={step}
          type="button"
          aria-label={fillPlaceholders(goToStep, { step: step + 1 })}
          aria-current={step === index ? 'step' : undefined}
          disabled={step > index}
          onClick={() => onGoBack(step)}
          className="group flex h-4 items-center px-1"
        >
          <span
            className={cn(
              'h-1.5 rounded-full transition-all',
              step === index ? 'w-5 bg-primary' : 'w-1.5 bg-control-press',
              step < index && 'bg-fg-faint group-hover:bg-fg',
            )}
          />
        </button>
      ))}
    </div>
  );
}
