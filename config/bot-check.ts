// The check that a person, not a bot, signs in. A build without a site key skips it, and loads no script for it.
const read = (value: unknown) => (typeof value === 'string' ? value : '');

export const BOT_CHECK_SITE_KEY = read(import.meta.env.VITE_GLIMBRA_BOT_CHECK_SITE_KEY);
export const BOT_CHECK_SCRIPT_URL =
  read(import.meta.env.VITE_GLIMBRA_BOT_CHECK_SCRIPT_URL) || 'https://challenges.cloudflare.com/turnstile/v0/api.js';
