import { useCallback, useRef, useState } from 'react';
import { useClientSize } from '@/components/ui';
import type { PlatformPreset } from '@/lib/generator/presets';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import type { PreviewBackground } from '@/stores/ui';
import { GradientHandles } from './GradientHandles';
import { findGradientLayer } from './gradient-handles';
import { LiveIcon } from './LiveIcon';
import { PreviewContextMenu } from './PreviewContextMenu';
import { type PreviewMode, PreviewToolbar } from './PreviewToolbar';
import { findBackdrop } from './preview-backgrounds';
import { RenderedViews } from './RenderedViews';
import { Stage } from './Stage';
import { fitStage, STAGE_SIDE } from './stage-size';
import { type FileActionProps, useFileActions } from './use-file-actions';
import { useLiveImage } from './use-live-image';
import { useSourceDataUrl } from './use-source-data-url';
import { useZoomGestures } from './use-zoom-gestures';

export interface ImagePreviewProps extends FileActionProps {
  readonly imagePreview: string;
  /** Set for stored images. Others can't be edited. */
  readonly currentMaterialId?: string | null;
  readonly processingOptions: ProcessingOptions;
  /** Called with the complete style when a gradient is dragged. */
  readonly onProcessingOptionsChange?: (options: ProcessingOptions) => void;
  /** The layer whose gradient can be dragged. */
  readonly selectedBackgroundLayerId?: string | null;
  readonly previewBackground?: PreviewBackground;
  readonly onPreviewBackgroundChange?: (background: PreviewBackground) => void;
  /** Renders show each size of these presets, or the whole icon when there are none. */
  readonly selectedPresets?: readonly PlatformPreset[];
  /** Height of the panel below, in pixels. */
  readonly aiGeneratorHeight?: number;
  /** Set when the window's header already has the file menu. */
  readonly hideFileMenu?: boolean;
  readonly mode: PreviewMode;
  readonly onModeChange: (mode: PreviewMode) => void;
}

const NO_PRESETS: readonly PlatformPreset[] = [];

/** Pixels reserved for the editor's header and the preview's toolbar, above the scroll area. */
const HEADERS_HEIGHT = 64 + 56;

export function ImagePreview(props: ImagePreviewProps) {
  const {
    imagePreview,
    processingOptions: options,
    onProcessingOptionsChange: onChange,
    selectedPresets = NO_PRESETS,
    aiGeneratorHeight = 420,
    mode,
  } = props;
  const area = useRef<HTMLDivElement>(null);
  const size = useClientSize(area);
  const [zoom, setZoom] = useZoom(imagePreview);
  useZoomGestures(area, zoom, setZoom);
  const scale = (zoom / 100) * fitStage(size);
  const density = scale * window.devicePixelRatio;
  const image = useLiveImage(imagePreview, (STAGE_SIDE * density * options.iconScale) / 100);
  const loadSource = useSourceDataUrl(imagePreview);
  const backdrop = findBackdrop(props.previewBackground);
  const fileActions = useFileActions(props);
  const isEditable = Boolean(props.currentMaterialId);
  const gradientLayer = onChange && findGradientLayer(options, props.selectedBackgroundLayerId);
  const showsTiles = mode === 'png' && selectedPresets.length > 0;
  const stage = { scale, area: size, background: backdrop.stage };

  return (
    <div className="flex h-full min-w-0 flex-col">
      <PreviewToolbar
        imagePreview={imagePreview}
        fileActions={fileActions}
        isEditable={isEditable}
        hideFileMenu={props.hideFileMenu ?? false}
        mode={mode}
        onModeChange={props.onModeChange}
        backdrop={backdrop}
        onBackgroundChange={props.onPreviewBackgroundChange}
        zoom={zoom}
        onZoomChange={setZoom}
      />
      <div className="flex min-h-0 flex-1 flex-col justify-center">
        <PreviewContextMenu fileActions={fileActions} isEditable={isEditable}>
          <div
            ref={area}
            className="flex h-full overflow-auto p-8 transition-[max-height] duration-(--duration-size)"
            style={showsTiles ? undefined : { maxHeight: `calc(100dvh - ${HEADERS_HEIGHT + aiGeneratorHeight}px)` }}
          >
            {mode === 'css' ? (
              <Stage {...stage}>
                <LiveIcon image={image} options={options} density={density} />
                {onChange && gradientLayer && (
                  <GradientHandles layer={gradientLayer} options={options} onChange={onChange} scale={scale} />
                )}
              </Stage>
            ) : (
              <RenderedViews
                options={options}
                presets={selectedPresets}
                loadSource={loadSource}
                backdrop={backdrop}
                stage={stage}
                zoom={zoom}
              />
            )}
          </div>
        </PreviewContextMenu>
      </div>
    </div>
  );
}

/** Each image starts at 100 %. */
function useZoom(image: string) {
  const [zoomed, setZoomed] = useState({ image, zoom: 100 });
  if (zoomed.image !== image) setZoomed({ image, zoom: 100 });
  const zoom = zoomed.image === image ? zoomed.zoom : 100;
  const setZoom = useCallback((next: number) => setZoomed({ image, zoom: next }), [image]);
  return [zoom, setZoom] as const;
}
