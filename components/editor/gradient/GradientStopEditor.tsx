import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { useFocusAfterRemoval } from '../style-fields/use-focus-after-removal';
import { ActiveStop } from './ActiveStop';
import { GradientArea, type GradientAreaProps } from './GradientArea';
import { findNeighbour, MIN_STOPS, type Stops, updateStop } from './gradient-stops';
import { StopBar } from './StopBar';
import { StopList } from './StopList';

export interface GradientStopEditorProps extends Omit<GradientAreaProps, 'angle'> {
  /** Degrees of a linear gradient. */
  angle?: number;
  onChange: (stops: Stops) => void;
  onStopSelect?: (id: string) => void;
}

export function GradientStopEditor(props: GradientStopEditorProps) {
  const { stops, onChange, type, angle = 90, position, onAngleChange, onPositionChange, onStopSelect } = props;
  const [selectedId, setSelectedId] = useState(stops[0]?.id);
  const selected = stops.find((stop) => stop.id === selectedId) ?? stops[0];

  const select = useStableCallback((id: string) => {
    setSelectedId(id);
    onStopSelect?.(id);
  });
  const fallback = selected?.id === selectedId ? undefined : selected?.id;
  useEffect(() => {
    if (fallback !== undefined) select(fallback);
  }, [fallback, select]);

  const list = useRef<HTMLUListElement>(null);
  const keepFocus = useFocusAfterRemoval(list, stops);
  const remove = (id: string) => {
    if (stops.length <= MIN_STOPS) return;
    keepFocus();
    const neighbour = findNeighbour(stops, id);
    onChange(stops.filter((stop) => stop.id !== id));
    if (id === selected?.id && neighbour) select(neighbour.id);
  };
  const removable = stops.length > MIN_STOPS;

  return (
    <>
      <GradientArea
        type={type}
        stops={stops}
        angle={angle}
        position={position}
        onAngleChange={onAngleChange}
        onPositionChange={onPositionChange}
      />
      <StopBar
        type={type}
        stops={stops}
        selectedId={selected?.id}
        onSelect={select}
        onDrag={setSelectedId}
        onChange={onChange}
      />
      <ActiveStop
        stops={stops}
        selected={selected}
        onChange={(fields) => selected && onChange(updateStop(stops, selected.id, fields))}
        onRemove={removable && selected ? () => remove(selected.id) : undefined}
      />
      <StopList
        ref={list}
        stops={stops}
        selectedId={selected?.id}
        onSelect={select}
        onRemove={removable ? remove : undefined}
      />
    </>
  );
}
