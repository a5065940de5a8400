import { imageMimeTypeOfName } from './image/image-format';

/** "my.logo.png" → "my.logo". What else follows a dot belongs to the name: "Acme 2.0 final". */
export function removeExtension(fileName: string): string {
  return imageMimeTypeOfName(fileName) ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName;
}
