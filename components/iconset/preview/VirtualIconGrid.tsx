import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { watchView } from '../watch-view';
import { GRID_GAP, layoutIconGrid, type VisibleBand } from './grid-layout';

export interface VirtualIconGridProps<Icon> {
  readonly icons: readonly Icon[];
  /** Renders one cell, which needs a key. */
  readonly children: (icon: Icon) => ReactNode;
}

/** Square cells of one section. Sets can hold thousands of icons: only rows near the visible ones are rendered. */
export function VirtualIconGrid<Icon>({ icons, children }: VirtualIconGridProps<Icon>) {
  const section = useRef<HTMLDivElement>(null);
  const { columns, pitch, height, firstRow, endRow } = layoutIconGrid(icons.length, useVisibleBand(section));
  const rows = Array.from({ length: endRow - firstRow }, (_, row) => firstRow + row);
  return (
    <div ref={section} className="relative" style={{ height }}>
      {rows.map((row) => (
        <div
          key={row}
          className="absolute inset-x-0 grid"
          style={{
            top: row * pitch,
            height: pitch - GRID_GAP,
            gap: GRID_GAP,
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
          }}
        >
          {icons.slice(row * columns, (row + 1) * columns).map(children)}
        </div>
      ))}
    </div>
  );
}

const UNKNOWN: VisibleBand = { width: 0, top: 0, height: 0 };

function useVisibleBand(section: RefObject<HTMLElement | null>): VisibleBand {
  const [band, setBand] = useState(UNKNOWN);
  useLayoutEffect(() => {
    const element = section.current;
    const area = element?.closest('[data-iconset-preview-scroll]');
    if (!element || !area) return;
    const measure = () => {
      const width = element.clientWidth;
      const height = area.clientHeight;
      if (width === 0 || height === 0) return;
      const top = Math.round(area.getBoundingClientRect().top - element.getBoundingClientRect().top);
      setBand((last) =>
        last.width === width && last.top === top && last.height === height ? last : { width, top, height },
      );
    };
    // Also observes the parent of all sections because changes to the sections above move this one.
    const sections = element.parentElement?.parentElement;
    return watchView(measure, area, element, ...(sections ? [sections] : []));
  }, [section]);
  return band;
}
