import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { Collapsible, CollapsibleContent, CollapsibleTrigger, Input, Segments, TextArea } from '@/components/ui';
import { filterIconSetAnimation, type IconSetAnimation, type IconSetOutputFormat } from '@/lib/icon-set/icon-set-spec';
import { useIconSetOutputTexts } from '../use-icon-set-texts';

export interface IconSetOutputOptionsProps {
  /** The names of the icons, in order. */
  readonly icons: readonly string[];
  readonly outputFormat: IconSetOutputFormat;
  readonly onOutputFormatChange: (format: IconSetOutputFormat) => void;
  readonly animation: IconSetAnimation | undefined;
  readonly onAnimationChange: (animation: IconSetAnimation | undefined) => void;
}

const NO_ANIMATION: IconSetAnimation = { icons: [], prompt: '', frameCount: 9, frameDurationMs: 200 };

/** The choice between pixel images and SVGs, and of the icons to animate. */
export function IconSetOutputOptions({
  outputFormat,
  onOutputFormatChange,
  ...animationProps
}: IconSetOutputOptionsProps) {
  const t = useIconSetOutputTexts();
  const id = useId();
  return (
    <div className="flex flex-col gap-1">
      <div className="flex min-h-row items-center gap-3">
        <span id={id} className="w-23 shrink-0 text-fg-muted">
          {t.output}
        </span>
        <Segments
          aria-labelledby={id}
          value={outputFormat}
          onValueChange={onOutputFormatChange}
          options={[
            { value: 'png', label: t.raster },
            { value: 'svg', label: t.vector },
          ]}
          className="flex-1"
        />
      </div>
      {outputFormat === 'svg' ? <Hint>{t.vectorHint}</Hint> : <AnimationOptions {...animationProps} />}
    </div>
  );
}

const Hint = ({ children }: { readonly children: ReactNode }) => (
  <p className="text-pretty text-fg-faint text-meta">{children}</p>
);

type AnimationProps = Pick<IconSetOutputOptionsProps, 'icons' | 'animation' | 'onAnimationChange'>;

function AnimationOptions({ icons, animation = NO_ANIMATION, onAnimationChange }: AnimationProps) {
  const t = useIconSetOutputTexts();
  const toggle = (name: string) => {
    const isAnimated = animation.icons.includes(name);
    const names = isAnimated ? animation.icons.filter((item) => item !== name) : [...animation.icons, name];
    onAnimationChange(filterIconSetAnimation({ ...animation, icons: names }, names));
  };
  return (
    <Collapsible defaultOpen={animation.icons.length > 0}>
      <CollapsibleTrigger className="group flex h-row w-full items-center justify-between text-fg-muted transition-colors hover:text-fg disabled:opacity-50">
        {t.animated}
        <ChevronRight className="-mr-1 size-4 transition-transform group-data-[state=open]:rotate-90" />
      </CollapsibleTrigger>
      <CollapsibleContent className="-mx-1 px-1">
        <div className="flex flex-col gap-2 pb-1">
          <div className="flex flex-wrap gap-1">
            {icons.map((name) => (
              <button
                key={name}
                type="button"
                aria-pressed={animation.icons.includes(name)}
                onClick={() => toggle(name)}
                className="max-w-full truncate rounded-chip bg-control px-2 py-1 font-medium text-fg-muted -outline-offset-2 transition-colors hover:bg-control-hover hover:text-fg disabled:opacity-50 aria-pressed:bg-primary-soft aria-pressed:text-primary"
              >
                {name}
              </button>
            ))}
          </div>
          <Hint>{t.animationHint}</Hint>
          {animation.icons.length > 0 && <MotionFields animation={animation} onAnimationChange={onAnimationChange} />}
        </div>
      </CollapsibleContent>
    </Collapsible>
  );
}

interface MotionFieldsProps {
  readonly animation: IconSetAnimation;
  readonly onAnimationChange: (animation: IconSetAnimation) => void;
}

/** The motion settings for all animated icons. Invalid values stay in the fields, but can't be generated. */
function MotionFields({ animation, onAnimationChange }: MotionFieldsProps) {
  const t = useIconSetOutputTexts();
  const id = useId();
  const change = (part: Partial<IconSetAnimation>) => {
    const { overrides: _, ...common } = animation;
    onAnimationChange({ ...common, ...part });
  };
  const { frameCount, frameDurationMs, prompt } = animation;
  return (
    <>
      <label htmlFor={`${id}-motion`} className="text-fg-muted">
        {t.motion}
      </label>
      <TextArea
        id={`${id}-motion`}
        rows={2}
        maxLength={1000}
        placeholder={t.motionHint}
        invalid={prompt.trim() === ''}
        value={prompt}
        onChange={({ target }) => change({ prompt: target.value })}
      />
      <div className="grid grid-cols-[auto_64px] items-center gap-x-3 gap-y-2 text-fg-muted">
        <label htmlFor={`${id}-frames`}>{t.frames}</label>
        <Input
          id={`${id}-frames`}
          type="number"
          min={2}
          max={16}
          invalid={!isWithin(frameCount, 2, 16)}
          value={frameCount}
          onChange={({ target }) => change({ frameCount: Number(target.value) })}
        />
        <label htmlFor={`${id}-delay`}>{t.delay}</label>
        <Input
          id={`${id}-delay`}
          type="number"
          min={20}
          max={2000}
          step={10}
          invalid={!isWithin(frameDurationMs, 20, 2000) || frameDurationMs % 10 !== 0}
          value={frameDurationMs}
          onChange={({ target }) => change({ frameDurationMs: Number(target.value) })}
        />
      </div>
    </>
  );
}

const isWithin = (value: number, min: number, max: number) => Number.isInteger(value) && value >= min && value <= max;
