// Describes the neural networks for background removal, for the host and for pages.
import { BACKGROUND_REMOVAL_DIGESTS, BACKGROUND_REMOVAL_MODEL_PAGE } from '@/config/deployment';

export interface OnDeviceModelFile {
  readonly id: string;
  /** The file name in the cache and in local URLs. */
  readonly name: string;
  /** The path on the model-file host. */
  readonly objectKey: string;
  readonly bytes: number;
  /** In lower-case hex. */
  readonly sha256: string;
}

export interface OnDeviceModelManifest {
  readonly id: string;
  readonly version: string;
  readonly displayName: string;
  readonly totalBytes: number;
  readonly license: { readonly spdx: string; readonly source: string; readonly notice: string };
  /** In the order in which they are downloaded. */
  readonly files: readonly OnDeviceModelFile[];
  /** Sizes of the networks' input, in pixels. */
  readonly inference: { readonly depthSize: number; readonly mattingSize: number; readonly refinerMaxSize: number };
}

export const BACKGROUND_REMOVAL_MODEL_MAX_BYTES = 200_000_000;

export function assertModelSize({ totalBytes }: Pick<OnDeviceModelManifest, 'totalBytes'>): void {
  if (totalBytes > BACKGROUND_REMOVAL_MODEL_MAX_BYTES) {
    throw new Error('Background removal model exceeds the 200 MB product limit');
  }
}

const FOLDER = 'background-removal/snap/0.1.0';

export const BACKGROUND_REMOVAL_MODEL = {
  id: 'snap',
  version: '0.1.0',
  displayName: 'withoutBG Snap',
  totalBytes: 140_279_407,
  license: {
    spdx: 'Apache-2.0',
    source: BACKGROUND_REMOVAL_MODEL_PAGE,
    notice: 'Snap model weights are provided by withoutBG under Apache License 2.0.',
  },
  files: [
    {
      id: 'depth',
      name: 'depth_anything_v2_vits_slim.onnx',
      objectKey: `${FOLDER}/depth_anything_v2_vits_slim.onnx`,
      bytes: 98_985_353,
      sha256: BACKGROUND_REMOVAL_DIGESTS.depth,
    },
    {
      id: 'matting',
      name: 'snap_matting_0.1.0.onnx',
      objectKey: `${FOLDER}/snap_matting_0.1.0.onnx`,
      bytes: 26_831_092,
      sha256: BACKGROUND_REMOVAL_DIGESTS.matting,
    },
    {
      id: 'refiner',
      name: 'snap_refiner_0.1.0.onnx',
      objectKey: `${FOLDER}/snap_refiner_0.1.0.onnx`,
      bytes: 14_462_962,
      sha256: BACKGROUND_REMOVAL_DIGESTS.refiner,
    },
  ],
  inference: { depthSize: 518, mattingSize: 256, refinerMaxSize: 800 },
} as const satisfies OnDeviceModelManifest;

assertModelSize(BACKGROUND_REMOVAL_MODEL);
