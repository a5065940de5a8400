import type { Prediction } from './jobs';

export interface Upscale {
  /** The id by which the client refers to the source image. */
  readonly sourceId: string;
  readonly modelId: string;
  /** As requested, such as "x2". */
  readonly scaleFactor: string | null;
  readonly factor: number;
  readonly prediction: Prediction;
}
