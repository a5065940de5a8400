import type { PlatformPreset } from '@/lib/generator/presets';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { PlatformTiles } from './PlatformTiles';
import type { PreviewBackdrop } from './preview-backgrounds';
import { RenderedIcon } from './RenderedIcon';
import { Stage, type StageProps } from './Stage';
import { STAGE_SIDE } from './stage-size';
import { useRenders, WHOLE_ICON } from './use-renders';

interface RenderedViewsProps {
  readonly options: ProcessingOptions;
  readonly presets: readonly PlatformPreset[];
  readonly loadSource: () => Promise<string>;
  readonly backdrop: PreviewBackdrop;
  readonly stage: Omit<StageProps, 'children'>;
  readonly zoom: number;
}

/** The icon as rendered by the compositor: as a whole, or for each selected platform. */
export function RenderedViews({ options, presets, loadSource, backdrop, stage, zoom }: RenderedViewsProps) {
  const renders = useRenders({ options, presets, loadSource });
  if (presets.length > 0) {
    return <PlatformTiles presets={presets} renders={renders} background={backdrop.tile} zoom={zoom} />;
  }
  return (
    <Stage {...stage}>
      <RenderedIcon url={renders?.get(WHOLE_ICON)} side={STAGE_SIDE} />
    </Stage>
  );
}
