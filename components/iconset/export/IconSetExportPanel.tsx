/*
 * Displays the export settings as a controlled form: the values arrive as props and changes leave
 * through the callbacks. useFormats decides what the format menu lists, isExportReady whether the
 * choices can be exported, and listExportVariants which pixel sizes are shown. Work in progress
 * locks the inputs and turns the button's label into a progress display.
 */
import { Download } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { Button, Input, MultiSegments, PanelHeader, Row, Select, type SelectOption } from '@/components/ui';
import { ICON_SET_EXPORT_FORMATS, ICON_SET_EXPORTS, type IconSetExportFormat } from '@/lib/icon-set/export/formats';
import { cn } from '@/lib/utils/cn';
import { useIconSetOutputTexts, useIconSetTexts } from '../use-icon-set-texts';
import {
  hasOnlyAnimations,
  isExportReady,
  isSizeValid,
  listExportVariants,
  type SetPreviewBusy,
} from './export-choices';

type AnimatedFormat = 'apng' | 'webp';

export interface IconSetExportPanelProps {
  /** Set when the icons of the set have a single colour. */
  readonly monochrome: boolean;
  /** The number of selected icons, and of the animated ones among them. */
  readonly count: number;
  /**
   * The panel and useFormats both take a missing number as 0.
   */
  readonly animatedCount?: number;
  readonly format: IconSetExportFormat;
  /**
   * Taken as 'apng' when missing. The menu for it appears only if animated icons are selected, and
   * is fixed to APNG while the export format itself is 'apng'.
   */
  readonly animatedFormat?: AnimatedFormat;
  /** As typed by the user. */
  readonly size: string;
  /** Ascending. */
  readonly scales: readonly number[];
  /** Names the icons that are missing from the export. */
  readonly note?: string;
  /**
   * Any value but null locks the inputs, including 'split', which has no label of its own on the
   * button.
   */
  readonly busy: SetPreviewBusy;
  readonly progress: number;
  readonly progressTotal: number;
  readonly onFormatChange: (format: IconSetExportFormat) => void;
  readonly onAnimatedFormatChange: (format: AnimatedFormat) => void;
  readonly onSizeChange: (size: string) => void;
  readonly onScalesChange: (scales: number[]) => void;
  readonly onExport: () => void;
}

/**
 * The values are strings for the segments and are converted back to numbers on change. That change
 * handler sorts without a comparison function, thus as text, which is right for single digits
 * only: 10 would come before 2.
 */
const SCALES = [1, 2, 3].map((scale) => ({ value: String(scale), label: `${scale}x` }));
const ANIMATED_FORMATS: readonly SelectOption<AnimatedFormat>[] = [
  { value: 'apng', label: 'APNG' },
  { value: 'webp', label: 'WebP' },
];
/**
 * Shared by the rows and the list of variants so that their labels form one column.
 */
const LABEL = 'w-24.5';

/** The export settings for the selected icons. Their state is held by the preview. */
export function IconSetExportPanel(props: IconSetExportPanelProps) {
  const { count, animatedCount = 0, format, animatedFormat = 'apng', size, scales, busy } = props;
  const t = useIconSetTexts();
  const output = useIconSetOutputTexts();
  // Prefix for the ids that tie the labels and the size's error text to their inputs. It keeps
  // them unique if the panel is rendered more than once.
  const id = useId();
  const formats = useFormats(props);
  const isBusy = busy !== null;
  // Does not cover an empty selection: with count 0 and 'apng', the comparison of 0 animated icons
  // with 0 icons succeeds. The button therefore tests count === 0 itself.
  const isReady = isExportReady({ count, animatedCount, format, size, scales });
  // A disabled option still counts as offered: a PNG sprite stays the select's value after an
  // animated icon is added, although isReady turns false. Only a format that is gone from the list
  // makes this undefined, which leaves the select empty, marked invalid and showing the format's
  // name as placeholder.
  const offered = formats.find(({ value, isOffered }) => value === format && isOffered);
  // The SVG sprite has no rows for density and pixel sizes, yet isExportReady requires a scale for
  // it too. Variants is rendered only when isReady holds, so it gets a valid size and at least one
  // scale.
  return (
    <section aria-label={t.exportPanel} className="px-4 pb-4 text-ui">
      <PanelHeader title={t.exportPanel} className="px-0">
        <span className="mr-2 text-fg-muted tabular-nums">
          {count} {t.selected}
        </span>
      </PanelHeader>
      <Row label={t.exportFormat} htmlFor={`${id}-format`} labelClassName={LABEL}>
        <Select
          id={`${id}-format`}
          value={offered && format}
          // A format that the selected icons rule out stays displayed until the user chooses another.
          placeholder={formats.find(({ value }) => value === format)?.label}
          invalid={!offered}
          options={formats.filter(({ isOffered }) => isOffered)}
          disabled={isBusy}
          onValueChange={props.onFormatChange}
          className="flex-1"
        />
      </Row>
      <Row label={t.baseSize} htmlFor={`${id}-size`} labelClassName={LABEL}>
        <Input
          id={`${id}-size`}
          type="number"
          min={16}
          max={1024}
          step={1}
          value={size}
          end={<span className="text-fg-faint">px</span>}
          invalid={!isSizeValid(size)}
          aria-describedby={isSizeValid(size) ? undefined : `${id}-invalid`}
          disabled={isBusy}
          onChange={(event) => props.onSizeChange(event.target.value)}
          className="ml-auto w-18"
          inputClassName="text-right font-medium tabular-nums [appearance:textfield] [&::-webkit-inner-spin-button]:appearance-none"
        />
      </Row>
      {format !== 'sprite-svg' && (
        <Row label={t.density} labelClassName={LABEL}>
          <MultiSegments
            label={t.density}
            value={scales.map(String)}
            options={SCALES}
            disabled={isBusy}
            onValueChange={(next) => next.length > 0 && props.onScalesChange(next.map(Number).sort())}
            className="flex-1"
          />
        </Row>
      )}
      {!isSizeValid(size) && (
        <p id={`${id}-invalid`} className="min-h-11 pt-2 text-destructive">
          {t.invalidSize}
        </p>
      )}
      {isReady && format !== 'sprite-svg' && (
        <Variants label={t.variants} variants={listExportVariants({ count, animatedCount, format, size, scales })} />
      )}
      {animatedCount > 0 && (
        <>
          {format === 'avif' && <p className="pt-1 text-balance text-fg-faint text-meta">{output.avifHint}</p>}
          <Row label={output.animatedFormat} htmlFor={`${id}-animated`} labelClassName={LABEL}>
            <Select
              id={`${id}-animated`}
              value={format === 'apng' ? 'apng' : animatedFormat}
              options={ANIMATED_FORMATS}
              disabled={isBusy || format === 'apng'}
              onValueChange={props.onAnimatedFormatChange}
              className="flex-1"
            />
          </Row>
        </>
      )}
      {props.note && <p className="pt-2 text-warning">{props.note}</p>}
      <Button
        variant="primary"
        size="action"
        icon={<Download />}
        busy={isBusy}
        disabled={!isBusy && (count === 0 || !isReady)}
        onClick={props.onExport}
        className="mt-3 tabular-nums"
      >
        <ActionLabel {...props} />
      </Button>
    </section>
  );
}

/**
 * The count is added once progress is above 0, such as "3/40" after the label. Before that, and
 * for 'split', the label stands alone or is the plain export text.
 */
function ActionLabel({ busy, progress, progressTotal }: IconSetExportPanelProps): ReactNode {
  const t = useIconSetTexts();
  const label = busy === 'export' ? t.exporting : busy === 'vector' ? t.vectorizing : t.export;
  return busy !== null && progress > 0 ? `${label} ${progress}/${progressTotal}` : label;
}

/**
 * isOffered set to false removes the format from the menu, while the inherited disabled keeps it
 * visible but not selectable.
 */
interface FormatOption extends SelectOption<IconSetExportFormat> {
  readonly isOffered: boolean;
}

function useFormats({ monochrome, count, animatedCount = 0 }: IconSetExportPanelProps): readonly FormatOption[] {
  const t = useIconSetTexts();
  const output = useIconSetOutputTexts();
  const hasAnimation = animatedCount > 0;
  // A format's label can name a key from either dictionary. Where both have the same key, the
  // output texts win.
  const texts = { ...t, ...output };
  const options = ICON_SET_EXPORT_FORMATS.map((value): FormatOption => {
    const { label, icons, monochrome: isForOneColour } = ICON_SET_EXPORTS[value];
    // A single animated icon is enough to rule out a format for still icons.
    const isRuledOut = icons === 'still' && hasAnimation;
    // With 1 of 4 icons animated, the sprites are listed as disabled, and 'apng' is left out
    // because it needs all 4 to be animated. A format for one colour is left out, not disabled,
    // when the set has many colours or the format is ruled out.
    return {
      value,
      label: 'name' in label ? label.name : texts[label.text],
      isOffered:
        (icons !== 'animated' || hasOnlyAnimations({ count, animatedCount })) &&
        (!isForOneColour || (monochrome && !isRuledOut)),
      ...(isRuledOut && { disabled: true }),
    };
  });
  // Formats that are only available for some sets come last.
  const isForSome = ({ value }: FormatOption) => Number(ICON_SET_EXPORTS[value].monochrome);
  // Sorting in place is fine because map has created a new array. The sort is stable, so both
  // groups keep the order of ICON_SET_EXPORT_FORMATS.
  return options.sort((a, b) => isForSome(a) - isForSome(b));
}

interface VariantsProps {
  readonly label: string;
  readonly variants: ReturnType<typeof listExportVariants>;
}

/** The longest line of pixel sizes that fits beside its label, in characters. */
const MAX_LINE_LENGTH = 25;

/** Lists each pixel size below its scale. Long ones take the full width. */
function Variants({ label, variants }: VariantsProps) {
  // The columns are equally wide, so the longest text counts for each of them. At 24 px, three
  // scales give 7 × 3 = 21 characters, which fit beside the label. At 512 px, "1536 × 1536" gives
  // 11 × 3 = 33, so the label moves above the list.
  const isLong = Math.max(...variants.map(({ text }) => text.length)) * variants.length > MAX_LINE_LENGTH;
  return (
    <div className={cn('min-h-11 pt-1.5', !isLong && 'flex gap-3')}>
      <p className={cn('shrink-0 text-fg-muted', !isLong && LABEL)}>{label}</p>
      <ul className="flex min-w-0 flex-1 justify-around gap-1 text-center">
        {variants.map(({ scale, text }) => (
          <li key={scale} className="min-w-0 flex-1">
            <span className="block text-fg-muted text-meta">{scale}x</span>
            <span className={cn('block font-mono text-meta', !isLong && 'whitespace-nowrap')}>{text}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
