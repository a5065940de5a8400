// The check that a person, not a program, signs in. Without a site key, a build has none and loads nothing for it.
const read = (value: unknown) => (typeof value === 'string' ? value : '');

export const BOT_CHECK_SITE_KEY = read(import.meta.env.VITE_GLIMBRA_BOT_CHECK_SITE_KEY);
export const BOT_CHECK_SCRIPT_URL =
  read(import.meta.env.VITE_GLIMBRA_BOT_CHECK_SCRIPT_URL) || 'https://challenges.cloudflare.com/turnstile/v0/api.js';
