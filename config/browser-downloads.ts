/** Where a newer version of a browser is to be had. */
export const BROWSER_DOWNLOAD_PAGES = {
  chrome: 'https://www.google.com/chrome/',
  edge: 'https://www.microsoft.com/edge/download',
  firefox: 'https://www.mozilla.org/firefox/new/',
} as const;
