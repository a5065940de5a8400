const NAME = 'glimbra_cookies';

/** Sets a test cookie because browsers report cookies as enabled even if they are blocked for this site. */
export function areCookiesEnabled(): boolean {
  // biome-ignore-start lint/suspicious/noDocumentCookie: the newer interface is missing where no cookies are kept.
  document.cookie = `${NAME}=1; SameSite=Lax`;
  const isKept = document.cookie.includes(`${NAME}=1`);
  document.cookie = `${NAME}=; Max-Age=0`;
  // biome-ignore-end lint/suspicious/noDocumentCookie: see above
  return isKept;
}
