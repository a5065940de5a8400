// Runs the magic eraser, so that the page stays responsive. Keeps no state between requests.
import { answerMagicEraserRequest, type MagicEraserRequest } from './magic-eraser-messages';

self.onmessage = ({ data }: MessageEvent<MagicEraserRequest>) => {
  const answer = answerMagicEraserRequest(data);
  self.postMessage(answer, { transfer: answer.type === 'complete' ? [answer.imageData.data.buffer] : [] });
};
