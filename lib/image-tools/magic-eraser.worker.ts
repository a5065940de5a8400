// Erases parts of one image after the other, so that the page stays free. Keeps nothing between two requests.
import { answerMagicEraserRequest, type MagicEraserRequest } from './magic-eraser-messages';

self.onmessage = ({ data }: MessageEvent<MagicEraserRequest>) => {
  const answer = answerMagicEraserRequest(data);
  self.postMessage(answer, { transfer: answer.type === 'complete' ? [answer.imageData.data.buffer] : [] });
};
