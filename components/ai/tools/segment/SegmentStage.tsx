import { Redo2, Undo2 } from 'lucide-react';
import { useRef } from 'react';
import { useStore } from 'zustand';
import { type AreaSize, IconButton, useClientSize } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { BusyOverlay } from '../BusyOverlay';
import { EditStage } from '../EditFrame';
import { useSourceImage } from '../use-source-image';
import type { LayerImages } from './composite';
import type { Segmentation } from './segmentation';
import { useComposite } from './use-composite';

interface SegmentStageProps {
  readonly segmentation: Segmentation;
  readonly layerImages: LayerImages;
  readonly sourceImageUrl: string;
}

const UNMEASURED: AreaSize = { width: 480, height: 480 };

/** Shows the image, or its visible layers once it has some. */
export function SegmentStage({ segmentation, layerImages, sourceImageUrl }: SegmentStageProps) {
  const t = useLanguage().t.segment;
  const area = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const step = useStore(segmentation.store, (state) => state.step);
  const isHistoryLoading = useStore(segmentation.store, (state) => state.isHistoryLoading);
  const source = useSourceImage(sourceImageUrl);
  const composite = useComposite(segmentation, layerImages, canvas);
  const size = fitFrame(useClientSize(area), composite.size ?? source.size);
  const hasLayers = step === 'layers';

  const busyText = () => {
    if (step === 'processing') return t.segmenting;
    if (isHistoryLoading) return t.loadingHistory;
    return (hasLayers ? composite.isRendering : source.isLoading) ? t.loadingPreview : null;
  };
  return (
    <EditStage footer={hasLayers && <UndoButtons segmentation={segmentation} />}>
      <div ref={area} className="absolute inset-8 flex items-center justify-center">
        <div className="checkered-large relative shrink-0 shadow-stage" style={size}>
          {!hasLayers && source.objectUrl && <img src={source.objectUrl} alt="" className="size-full" />}
          <canvas ref={canvas} hidden={!hasLayers} className="size-full" />
          <BusyOverlay text={busyText()} />
        </div>
      </div>
    </EditStage>
  );
}

function UndoButtons({ segmentation }: { readonly segmentation: Segmentation }) {
  const { entries, index } = useStore(segmentation.store, ({ history }) => history);
  return (
    <>
      <IconButton label="Undo (Ctrl+Z)" icon={<Undo2 />} disabled={index <= 0} onClick={() => segmentation.undo()} />
      <IconButton
        label="Redo (Ctrl+Shift+Z)"
        icon={<Redo2 />}
        disabled={index >= entries.length - 1}
        onClick={() => segmentation.redo()}
      />
    </>
  );
}

/** Returns the largest size that fits, in whole pixels and with the image's proportions. */
function fitFrame(room: AreaSize, image: AreaSize | null): AreaSize {
  if (room.width === 0 || room.height === 0) return UNMEASURED;
  const ratio = image && image.height > 0 ? image.width / image.height : 1;
  const width = Math.min(room.width, room.height * ratio);
  return { width: Math.trunc(width), height: Math.trunc(width / ratio) };
}
