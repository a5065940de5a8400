// Runs the magic eraser, so that the page stays responsive. Keeps no state between requests.
import { handleMagicEraserRequest, type MagicEraserRequest } from './magic-eraser-messages';

self.onmessage = ({ data }: MessageEvent<MagicEraserRequest>) => {
  const response = handleMagicEraserRequest(data);
  self.postMessage(response, { transfer: response.type === 'complete' ? [response.imageData.data.buffer] : [] });
};
