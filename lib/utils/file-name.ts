/** "my.logo.png" → "my.logo" */
export function removeExtension(fileName: string): string {
  return fileName.replace(/\.[^.]*$/, '');
}
