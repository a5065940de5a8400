import { ChevronRight, X } from 'lucide-react';
import { Dialog as Toolkit } from 'radix-ui';
import { Button, IconButton } from '@/components/ui';
import { fillPlaceholders, type UiDictionary, useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { isRecord } from '@/lib/utils/records';
import { CARD_SIZE } from './place-card';
import { useTutorial } from './TutorialProvider';
import type { TutorialStep } from './tutorial-steps';

export interface TutorialStepCardProps {
  readonly step: TutorialStep;
  readonly place: { readonly left: number; readonly top: number };
  readonly isMoving: boolean;
}

export function TutorialStepCard({ step, place, isMoving }: TutorialStepCardProps) {
  const { t } = useLanguage();
  const { totalSteps, visualStepNumber, nextStep, prevStep, skipTutorial } = useTutorial();
  const isLast = visualStepNumber === totalSteps;

  return (
    <Toolkit.Root open>
      <Toolkit.Content
        onOpenAutoFocus={focusCard}
        style={{ ...place, width: CARD_SIZE.width, minHeight: CARD_SIZE.height }}
        className={cn(
          'fixed z-(--z-scrim) flex animate-card-in flex-col rounded-float bg-float p-3.5 shadow-menu outline-none',
          isMoving && 'transition-[left,top] duration-400 ease-move',
        )}
      >
        <div className="flex h-5 items-center justify-between">
          <p className="text-fg-faint text-meta tabular-nums">
            {fillPlaceholders(t.tutorial.stepOf, { current: visualStepNumber, total: totalSteps })}
          </p>
          <IconButton label={t.tutorial.skip} size="sm" className="-mr-1.5" icon={<X />} onClick={skipTutorial} />
        </div>
        <div aria-live="polite" aria-atomic="true">
          <Toolkit.Title className="mt-1 font-semibold text-body text-fg">{lookUp(t, step.titleKey)}</Toolkit.Title>
          <Toolkit.Description className="mt-0.5 text-fg-muted text-ui leading-4.5">
            {lookUp(t, step.descriptionKey)}
          </Toolkit.Description>
        </div>
        <div className="mt-auto flex items-center justify-between gap-2 pt-3">
          <Button variant="ghost" className="-ml-2.5" disabled={visualStepNumber === 1} onClick={prevStep}>
            {t.common.previous}
          </Button>
          <Dots count={totalSteps} current={visualStepNumber} />
          <Button variant={isLast ? 'primary' : 'secondary'} onClick={nextStep}>
            {isLast ? t.tutorial.finish : t.common.next}
            {!isLast && <ChevronRight />}
          </Button>
        </div>
      </Toolkit.Content>
    </Toolkit.Root>
  );
}

/** Focuses the card itself because its first button would end the tutorial. */
function focusCard(event: Event): void {
  event.preventDefault();
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus({ preventScroll: true });
}

/** Returns the text at a dictionary path, or the path itself if there is no text. */
function lookUp(dictionary: UiDictionary, path: string): string {
  const found = path.split('.').reduce<unknown>((part, key) => (isRecord(part) ? part[key] : undefined), dictionary);
  return typeof found === 'string' ? found : path;
}

function Dots({ count, current }: { readonly count: number; readonly current: number }) {
  return (
    <div aria-hidden="true" className="flex gap-1.5">
      {Array.from({ length: count }, (_, index) => (
        <span
          key={index}
          className={cn(
            'h-1.5 rounded-full transition-all',
            index + 1 === current ? 'w-4 bg-primary' : 'w-1.5 bg-control-press',
            index + 1 < current && 'bg-primary/50',
          )}
        />
      ))}
    </div>
  );
}
