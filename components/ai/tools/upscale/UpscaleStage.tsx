import type { AreaSize } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { BusyOverlay } from '../BusyOverlay';
import { EditStage } from '../EditFrame';
import { ReducedImage } from './ReducedImage';
import { UpscaleCompareSlider } from './UpscaleCompareSlider';

interface UpscaleStageProps {
  readonly sourceImageUrl: string;
  /** Null until it is known, and for images that can't be shown. */
  readonly size: AreaSize | null;
  readonly resultUrl: string | null;
  readonly isUpscaling: boolean;
}

const FRAME = 500;
const UNKNOWN: AreaSize = { width: 1, height: 1 };

/** Shows the image, and compares it with the enlarged version once that exists. */
export function UpscaleStage({ sourceImageUrl, size, resultUrl, isUpscaling }: UpscaleStageProps) {
  const t = useLanguage().t.upscale;
  const { width, height } = size ?? UNKNOWN;
  const ratio = width / height || 1;
  const frameWidth = `min(${FRAME * Math.min(1, ratio)}px, 100cqw, ${100 * ratio}cqh)`;
  const original = size && <ReducedImage src={sourceImageUrl} alt={t.preview.original} size={size} />;
  return (
    <EditStage>
      <div className="@container-size absolute inset-8 flex items-center justify-center">
        <div
          className="checkered-large relative shrink-0 shadow-stage"
          style={{ width: frameWidth, aspectRatio: ratio }}
        >
          {resultUrl && !isUpscaling ? (
            <UpscaleCompareSlider
              key={resultUrl}
              original={original}
              upscaled={<ReducedImage src={resultUrl} alt={t.preview.upscaled} size={size ?? UNKNOWN} />}
            />
          ) : (
            original
          )}
          <BusyOverlay text={isUpscaling ? t.processing : null} />
        </div>
      </div>
    </EditStage>
  );
}
