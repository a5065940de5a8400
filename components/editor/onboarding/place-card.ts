import type { TutorialPosition } from './tutorial-steps';

export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface WindowSize {
  readonly width: number;
  readonly height: number;
}

export const CARD_SIZE = { width: 320, height: 180 } as const;
const GAP = 16;

/** Places the card beside the highlighted area, and entirely inside the window if that is large enough. */
export function placeCard(position: TutorialPosition, hole: Box, window: WindowSize): { left: number; top: number } {
  const { left, top } = placeBeside(position, hole);
  return {
    left: Math.max(GAP, Math.min(left, window.width - CARD_SIZE.width - GAP)),
    top: Math.max(GAP, Math.min(top, window.height - CARD_SIZE.height - GAP)),
  };
}

function placeBeside(position: TutorialPosition, { x, y, width, height }: Box) {
  const centred = { left: x + width / 2 - CARD_SIZE.width / 2, top: y + height / 2 - CARD_SIZE.height / 2 };
  switch (position) {
    case 'bottom':
      return { left: centred.left, top: y + height + GAP };
    case 'top':
      return { left: centred.left, top: y - GAP - CARD_SIZE.height };
    case 'left':
      return { left: x - CARD_SIZE.width - GAP, top: centred.top };
    case 'right':
      return { left: x + width + GAP, top: centred.top };
  }
}

/** Room for the frame's glow at the window's edges. */
const EDGE = 4;

/** Returns the area to highlight, clipped to the window. Without a target, it is in the window's centre. */
export function measureHole(target: Box | null, padding: number, window: WindowSize): Box {
  if (!target) return { x: window.width / 2 - 100, y: window.height / 2 - 50, width: 200, height: 100 };
  const x = Math.max(EDGE, target.x - padding);
  const y = Math.max(EDGE, target.y - padding);
  const right = Math.min(window.width - EDGE, target.x + target.width + padding);
  const bottom = Math.min(window.height - EDGE, target.y + target.height + padding);
  return { x, y, width: Math.max(0, right - x), height: Math.max(0, bottom - y) };
}
