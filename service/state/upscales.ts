import type { Prediction } from './jobs';

export interface Upscale {
  /** As the caller names the picture. */
  readonly sourceId: string;
  readonly modelId: string;
  /** As it was asked for. */
  readonly scaleFactor: string | null;
  readonly factor: number;
  readonly prediction: Prediction;
}
