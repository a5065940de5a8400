import { useLayoutEffect, useRef, useState } from 'react';
import { Skeleton } from '@/components/ui';
import { getMaterialGridLayout, MATERIAL_GRID_DEFAULTS, MATERIAL_GRID_GAP } from './result-grid';

/** The placeholder for the generator while its code is loaded. */
export function AIGeneratorPanelSkeleton() {
  return (
    <div
      aria-hidden="true"
      className="relative flex h-105 shrink-0 [@media(height<800px)]:h-87.5 border-line border-t bg-panel"
    >
      <div className="absolute inset-x-0 top-1 mx-auto h-0.5 w-8 rounded-full bg-line-strong" />
      <div className="flex w-105 shrink flex-col border-line border-r">
        <HeaderRow />
        <div className="grid gap-3 px-4">
          <Skeleton className="h-control" />
          <Skeleton className="h-control" />
          <div className="grid grid-cols-4 gap-3">{tiles(8)}</div>
        </div>
      </div>
      <div className="flex min-w-0 flex-1 flex-col">
        <HeaderRow />
        <Results />
      </div>
    </div>
  );
}

const HeaderRow = () => (
  <div className="flex h-13.5 shrink-0 items-center px-4">
    <Skeleton className="h-4 w-28" />
  </div>
);

function Results() {
  const area = useRef<HTMLDivElement>(null);
  const [{ columns, columnWidth }, setLayout] = useState(MATERIAL_GRID_DEFAULTS);
  useLayoutEffect(() => {
    if (!area.current) return;
    const measure = (element: Element) => {
      const { paddingLeft, paddingRight } = getComputedStyle(element);
      setLayout(
        getMaterialGridLayout(element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)),
      );
    };
    measure(area.current);
    const observer = new ResizeObserver(([entry]) => entry && measure(entry.target));
    observer.observe(area.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={area} className="min-h-0 flex-1 overflow-hidden px-4">
      <div
        className="grid justify-start"
        style={{ gridTemplateColumns: `repeat(${columns}, ${columnWidth}px)`, gap: MATERIAL_GRID_GAP }}
      >
        {tiles(12)}
      </div>
    </div>
  );
}

const tiles = (count: number) =>
  Array.from({ length: count }, (_, index) => index).map((index) => (
    <Skeleton key={index} className="aspect-square w-full" />
  ));
