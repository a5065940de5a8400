/**
 * Maps browser keys to download pages; `as const` keeps both literal.
 */
export const BROWSER_DOWNLOAD_PAGES = {
  chrome: 'https://www.google.com/chrome/',
  edge: 'https://www.microsoft.com/edge/download',
  firefox: 'https://www.mozilla.org/firefox/new/',
} as const;
