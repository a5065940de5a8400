// The site's pages. Only sign-in and the links in emails work; the others exist because the application links to them.

import { type Call, Reply } from '../server/call';
import { badRequest } from '../server/refusal';
import { open, type Route } from '../server/routes';
import { toSiteUrl } from '../server/site-urls';
import { SEED_PASSWORD } from '../state/seeds';
import type { ServiceState } from '../state/service-state';
import { escapeHtml, html, toScriptValue } from './html';

/**
 * Serves the HTML pages a browser can open, and the redirect behind mailed links. The plain pages
 * consist of a title and are registered once for each language prefix. The two sign-in pages share
 * an account form and carry a script that posts the choice to the auth API, so showing them signs
 * nobody in. A mailed link, in contrast, takes effect as soon as it is opened.
 */
const PLAIN_PAGES = {
  '/': 'Glimbra',
  '/editor': 'Editor',
  '/support': 'Support',
  '/download': 'Download',
  '/pricing': 'Pricing',
  '/faq': 'FAQ',
  '/privacy-policy': 'Privacy policy',
  '/terms-of-service': 'Terms of service',
  '/reset-password': 'Reset password',
  '/auth/verify-result': 'Verification',
} as const;

/**
 * The empty prefix must stay first, because the routes below use `slice(1)` to skip it.
 */
const LANGUAGES = ['', '/zh', '/ko', '/ja'] as const;

/**
 * Joins each prefix with each path, so '/zh' and '/faq' give '/zh/faq'. For the start page this
 * gives '/zh/', so the last entry adds '/zh' without the slash. Titles are the same in all
 * languages.
 */
export const pageRoutes: readonly Route[] = [
  open('GET', '/desktop', showSignIn),
  open('GET', '/auth/provider', showProvider),
  open('GET', '/auth/verify', openMailedLink),
  ...LANGUAGES.flatMap((language) =>
    Object.entries(PLAIN_PAGES).map(([path, title]) => open('GET', language + path, () => html({ title }))),
  ),
  ...LANGUAGES.slice(1).map((language) => open('GET', language, () => html({ title: PLAIN_PAGES['/'] }))),
];

function showSignIn({ state, query }: Call) {
  const intent = state.loginIntents.find(query.optionalText('desktopLoginIntent') ?? '');
  // An unknown intent gives undefined here, so it gets the same page as one that is no longer
  // pending.
  if (intent?.status !== 'pending') {
    return html({
      title: 'This sign-in has expired',
      content: '<p>Please go back to Glimbra and start again.</p>',
    });
  }
  // Changes only the title; the form and the script are the same for both modes.
  const isSignUp = query.optionalText('authMode') === 'signup';
  // The token is in the URL's fragment, which browsers don't send to the server, so the script has
  // to read it and add it to the request. Replies are shown through `textContent`, which keeps a
  // message from being parsed as HTML. The result replaces the form even if the server refuses the
  // request.
  return html({
    title: isSignUp ? 'Create your Glimbra account' : 'Sign in to Glimbra',
    content: `${createAccountForm(state)}
<a href="#" id="cancel">Cancel</a>`,
    script: `
const intentId = ${toScriptValue(intent.id)};
const browserToken = new URLSearchParams(location.hash.slice(1)).get('desktopLoginToken');
const main = document.querySelector('main');
async function send(action, fields, done) {
  const response = await fetch('/api/auth/desktop/' + action, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ intentId, browserToken, ...fields }),
  });
  const { message } = await response.json();
  const text = document.createElement('p');
  text.textContent = response.ok ? done : message;
  main.replaceChildren(text);
}
document.querySelector('form').addEventListener('submit', (event) => {
  event.preventDefault();
  const email = new FormData(event.target).get('email');
  send('complete-login-intent', { email }, 'You are signed in. You can close this page and go back to Glimbra.');
});
document.querySelector('#cancel').addEventListener('click', (event) => {
  event.preventDefault();
  send('cancel-login-intent', { reason: 'continue-as-guest' }, 'The sign-in was cancelled. You can close this page.');
});`,
  });
}

function createAccountForm({ accounts }: ServiceState): string {
  // Names and emails become part of the markup, so both are escaped. The browser decodes them
  // again, and the form submits the original email.
  const options = accounts
    .list()
    .map(({ email, name }) => `<option value="${escapeHtml(email)}">${escapeHtml(`${name} (${email})`)}</option>`);
  return `<form><select name="email" aria-label="Account">${options.join('')}</select><button>Sign in</button></form>`;
}

/** Replaces the sign-in page of an external provider. All accounts here have the same password. */
function showProvider(call: Call) {
  // Without a `callbackURL`, the user goes to the start page. The target must be checked here,
  // because the page's script later follows it without another check.
  const target = toSiteUrl(call, call.query.optionalText('callbackURL') ?? '/');
  if (!target) throw badRequest('"callbackURL" must be a URL of this site.');
  // The script leaves the page only after a successful sign-in. Otherwise it shows the server's
  // message in the status paragraph, and the form stays in place for another try.
  return html({
    title: 'Sign in to Glimbra',
    content: `${createAccountForm(call.state)}<p role="status"></p>`,
    script: `
document.querySelector('form').addEventListener('submit', async (event) => {
  event.preventDefault();
  const email = new FormData(event.target).get('email');
  const response = await fetch('/api/auth/sign-in/email', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email, password: ${toScriptValue(SEED_PASSWORD)} }),
  });
  if (response.ok) location.href = ${toScriptValue(target.href)};
  else document.querySelector('[role=status]').textContent = (await response.json()).message;
});`,
  });
}

function openMailedLink({ state, query }: Call) {
  const link = state.outbox.take(query.optionalText('token') ?? '');
  // A token that leads to no link gets an ordinary page instead of an error.
  if (!link) return html({ title: 'This link has expired' });
  // Runs the link's action before the reply is built, so the browser is sent on only after this
  // call.
  link.open();
  return new Reply('', { Location: link.callbackUrl }, 302);
}
