export const MAGIC_ERASER_TOLERANCE_PRESETS = { low: 10, medium: 32, high: 64 } as const;

export interface EraserSettings {
  readonly tool: 'wand' | 'rectangle' | 'lasso';
  /** For the wand only, like `antiAlias`. */
  readonly tolerance: keyof typeof MAGIC_ERASER_TOLERANCE_PRESETS;
  readonly antiAlias: boolean;
  /** For rectangle and lasso only: 0 to 10 pixels. */
  readonly featherRadius: number;
}

export const DEFAULT_ERASER: EraserSettings = { tool: 'wand', tolerance: 'medium', antiAlias: true, featherRadius: 2 };
