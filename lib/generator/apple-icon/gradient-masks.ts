// White gradients whose alpha determines where the glass shines along its rim. Positions are fractions of the size.

type Stop = readonly [position: number, alpha: number];

export type GradientFill =
  | {
      readonly kind: 'radial';
      readonly x: number;
      readonly y: number;
      readonly radius: number;
      readonly stops: readonly Stop[];
    }
  | {
      readonly kind: 'linear';
      readonly from: readonly [number, number];
      readonly to: readonly [number, number];
      readonly stops: readonly Stop[];
    };

export type GradientMaskName = 'top-rim' | 'specular' | 'undershine' | 'ambient';

/** The first fill of each mask is drawn normally, later ones in screen mode. */
export const GRADIENT_MASKS: Readonly<Record<GradientMaskName, readonly GradientFill[]>> = {
  'top-rim': [
    radial(0.08, 0.08, 0.64, [0, 1], [0.16, 0.98], [0.4, 0.55], [0.68, 0.14], [1, 0]),
    linear([0.02, 0.04], [0.82, 0.68], [0, 0.94], [0.14, 0.86], [0.34, 0.42], [0.58, 0.08], [1, 0]),
  ],
  specular: [
    radial(0.14, 0.11, 0.24, [0, 1], [0.22, 0.95], [0.56, 0.18], [1, 0]),
    linear([0.04, 0.05], [0.58, 0.44], [0, 0.9], [0.18, 0.68], [0.42, 0.14], [1, 0]),
    radial(0.88, 0.9, 0.18, [0, 0.88], [0.26, 0.5], [0.62, 0.08], [1, 0]),
  ],
  undershine: [
    radial(0.92, 0.92, 0.56, [0, 0.94], [0.18, 0.8], [0.44, 0.34], [0.78, 0.08], [1, 0]),
    linear([0.32, 0.28], [0.98, 0.98], [0, 0], [0.44, 0.05], [0.72, 0.42], [1, 0.78]),
  ],
  ambient: [
    radial(0.92, 0.08, 0.4, [0, 1], [0.22, 0.78], [0.52, 0.12], [1, 0]),
    radial(0.08, 0.92, 0.42, [0, 0.94], [0.24, 0.72], [0.54, 0.1], [1, 0]),
    linear([0.84, 0.16], [0.16, 0.84], [0, 0.42], [0.16, 0.26], [0.4, 0.05], [0.6, 0.05], [1, 0.34]),
  ],
};

function radial(x: number, y: number, radius: number, ...stops: readonly Stop[]): GradientFill {
  return { kind: 'radial', x, y, radius, stops };
}

function linear(
  from: readonly [number, number],
  to: readonly [number, number],
  ...stops: readonly Stop[]
): GradientFill {
  return { kind: 'linear', from, to, stops };
}
