import { ArrowLeft, ArrowRight, SlidersHorizontal } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton, PanelHeader, returnFocus, Section, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { BackgroundLayer, ProcessingOptions } from '@/lib/generator/processing-options';
import { cn } from '@/lib/utils/cn';
import { BackgroundLayerPanel } from '../background-layers/BackgroundLayerPanel';
import type { ChangeStyle } from './change-style';
import { IconProperties } from './IconProperties';
import { IconTransform } from './IconTransform';
import { LiquidGlass } from './LiquidGlass';
import { ShadowEffects } from './ShadowEffects';

export interface StyleEditorProps {
  processingOptions: ProcessingOptions;
  /** Called with a complete new style on every change, including each step of a slider. */
  onChange: (options: ProcessingOptions) => void;
  selectedBackgroundLayerId: string | null;
  onSelectedBackgroundLayerChange: (id: string) => void;
  /** The side of the preview on which the panel is shown. */
  position?: 'left' | 'right';
  /** Called to move the panel. Without it, there is no button for moving. */
  onPositionChange?: (position: 'left' | 'right') => void;
  /** Set when the panel was moved by its own button, which then gets the focus back. */
  wasMoved?: boolean;
}

/** Each section gets only its own part of the style, so that changes to other parts don't re-render it. */
export function StyleEditor({
  processingOptions: options,
  onChange,
  selectedBackgroundLayerId,
  onSelectedBackgroundLayerChange,
  position = 'right',
  onPositionChange,
  wasMoved = false,
}: StyleEditorProps) {
  const t = useLanguage().t.iconGenerator.styleEditor;
  const change: ChangeStyle = useStableCallback((fields) => onChange({ ...options, ...fields }));
  const setLayers = useStableCallback((backgroundLayers: readonly BackgroundLayer[]) => change({ backgroundLayers }));
  const selectLayer = useStableCallback(onSelectedBackgroundLayerChange);
  return (
    <aside
      aria-label={t.title}
      className={cn(
        'flex h-full w-side-panel shrink-0 flex-col border-line bg-panel text-ui',
        position === 'right' ? 'border-l' : 'border-r',
      )}
    >
      <PanelHeader icon={<SlidersHorizontal />} title={t.title}>
        {onPositionChange && <MoveButton position={position} onMove={onPositionChange} hasFocus={wasMoved} />}
      </PanelHeader>
      <div className="clear-of-notice min-h-0 flex-1 overflow-y-auto overflow-x-hidden">
        <IconProperties scale={options.iconScale} adjustments={options.iconAdjustments} change={change} />
        <IconTransform
          shape={options.iconShape}
          radius={options.iconBorderRadius}
          rotation={options.iconRotation}
          offset={options.iconOffset}
          change={change}
        />
        <LiquidGlass glass={options.liquidGlass} change={change} />
        <ShadowEffects shadow={options.shadow} change={change} />
        <Section title={t.sections.backgroundLayers}>
          <BackgroundLayerPanel
            layers={options.backgroundLayers}
            onChange={setLayers}
            selectedLayerId={selectedBackgroundLayerId}
            onSelectedLayerChange={selectLayer}
          />
        </Section>
      </div>
    </aside>
  );
}

interface MoveButtonProps {
  position: 'left' | 'right';
  onMove: (position: 'left' | 'right') => void;
  /** Set when the button gets the focus on mounting. */
  hasFocus: boolean;
}

function MoveButton({ position, onMove, hasFocus }: MoveButtonProps) {
  const { moveToLeft, moveToRight } = useLanguage().t.iconGenerator.styleEditor.position;
  const toLeft = position === 'right';
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (hasFocus && button.current) returnFocus(button.current);
  }, [hasFocus]);
  return (
    <IconButton
      ref={button}
      label={toLeft ? moveToLeft : moveToRight}
      icon={toLeft ? <ArrowLeft /> : <ArrowRight />}
      tooltipSide="bottom"
      tooltipDelay={0}
      onClick={() => onMove(toLeft ? 'left' : 'right')}
    />
  );
}
