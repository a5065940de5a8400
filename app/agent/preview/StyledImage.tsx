import { useRef } from 'react';
import { LiveIcon } from '@/components/editor/preview/LiveIcon';
import { STAGE_SIDE } from '@/components/editor/preview/stage-size';
import { useLiveImage } from '@/components/editor/preview/use-live-image';
import { useClientSize } from '@/components/ui';
import type { AgentMaterialImage } from '@/lib/agent/records';
import type { BackgroundLayer, ProcessingOptions } from '@/lib/generator/processing-options';
import { getLayerPlacement } from '@/lib/generator/scene/layers';
import { getShapePath } from '@/lib/generator/shapes';

export interface StyledImageProps {
  readonly image: AgentMaterialImage;
  /** Read out by screen readers. */
  readonly label: string;
  readonly style: ProcessingOptions;
  readonly selectedLayerId: string | null;
}

/** The image in the agent's style, exactly as it is exported. */
export function StyledImage({ image, label, style, selectedLayerId }: StyledImageProps) {
  const box = useRef<HTMLDivElement>(null);
  const { width } = useClientSize(box);
  const scale = width / STAGE_SIDE;
  const density = scale * window.devicePixelRatio;
  const liveImage = useLiveImage(image.imageUrl, width * window.devicePixelRatio);
  const { backgroundLayers: layers } = style;
  const selected = layers.findIndex(({ id }) => id === selectedLayerId);
  const selectedLayer = layers[selected];
  return (
    <div
      ref={box}
      role="img"
      aria-label={label}
      className="checkered-paper relative aspect-square w-full overflow-hidden"
    >
      <div
        className="absolute top-0 left-0 origin-top-left"
        style={{ width: STAGE_SIDE, height: STAGE_SIDE, scale: String(scale) }}
      >
        <LiveIcon image={liveImage} options={style} density={density}>
          {/* A single layer needs no outline because there is no other to confuse it with. */}
          {selectedLayer && layers.length > 1 && <LayerOutline layer={selectedLayer} index={selected} />}
        </LiveIcon>
      </div>
    </div>
  );
}

/** Above the layers, below the icon. */
const OUTLINE_STACKING = 150;

const LayerOutline = ({ layer, index }: { readonly layer: BackgroundLayer; readonly index: number }) => {
  const line = {
    d: getShapePath(layer.shape, layer.borderRadius),
    fill: 'none',
    vectorEffect: 'non-scaling-stroke',
  } as const;
  return (
    <div style={{ ...getLayerPlacement(layer), clipPath: `url(#clip-layer-${index})`, zIndex: OUTLINE_STACKING }}>
      {/* The clip hides the outer half of each line. */}
      <svg aria-hidden="true" viewBox="0 0 1 1" className="size-full">
        <path {...line} stroke="#3b82f6" strokeWidth={12} />
        <path {...line} stroke="#fff" strokeWidth={4} />
      </svg>
    </div>
  );
};
