/** An image element with its picture loaded, ready to be drawn. Fails with `message`. */
export function loadPicture(url: string, message: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error(message));
    image.src = url;
  });
}
