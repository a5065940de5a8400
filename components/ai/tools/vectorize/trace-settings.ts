/** The values of the sliders, where higher always means more. Some of the tracer's options work the other way round. */
import type { VectorizeOptions } from '@/lib/image-tools/vectorize';

export interface TraceSettings {
  readonly colorPrecision: number;
  readonly colorDetail: number;
  readonly pathPrecision: number;
  readonly cornerSharpness: number;
  readonly curveSmoothness: number;
  readonly curvePrecision: number;
  readonly detailPreservation: number;
  readonly maxIterations: number;
}

export interface TraceSlider {
  readonly name: keyof TraceSettings;
  readonly min: number;
  readonly max: number;
  readonly step?: number;
  readonly unit?: string;
}

export const DEFAULT_TRACE_SETTINGS: TraceSettings = {
  colorPrecision: 6,
  colorDetail: 112,
  pathPrecision: 6,
  cornerSharpness: 121,
  curveSmoothness: 6.5,
  curvePrecision: 136,
  detailPreservation: 125,
  maxIterations: 10,
};

export const TRACE_SLIDERS = {
  quality: [
    { name: 'colorPrecision', min: 1, max: 8 },
    { name: 'colorDetail', min: 0, max: 128 },
    { name: 'pathPrecision', min: 1, max: 8 },
  ],
  curves: [
    { name: 'cornerSharpness', min: 1, max: 180, unit: '°' },
    { name: 'curveSmoothness', min: 0.5, max: 10, step: 0.5 },
    { name: 'curvePrecision', min: 1, max: 180, unit: '°' },
  ],
  cleanup: [{ name: 'detailPreservation', min: 1, max: 128 }],
  advanced: [{ name: 'maxIterations', min: 1, max: 20 }],
} satisfies Record<string, readonly TraceSlider[]>;

export const toVectorizeOptions = (settings: TraceSettings): VectorizeOptions => ({
  mode: 'spline',
  hierarchical: 'stacked',
  colorPrecision: settings.colorPrecision,
  layerDifference: 128 - settings.colorDetail,
  pathPrecision: settings.pathPrecision,
  cornerThreshold: 181 - settings.cornerSharpness,
  lengthThreshold: 10.5 - settings.curveSmoothness,
  spliceThreshold: 181 - settings.curvePrecision,
  filterSpeckle: 129 - settings.detailPreservation,
  maxIterations: settings.maxIterations,
});
