import { describe, expect, it } from 'vitest';
import { isDesktopDeepLink, parseDesktopPaymentDeepLink } from './deep-links';

const credits = { kind: 'credits', checkoutId: 'ch_123' };

describe('payment links', () => {
  it.each([
    ['glimbra://open?kind=credits&checkout_id=ch_123', credits],
    ['glimbra://open/any/path?x=1&checkout_id=a-B_9&kind=subscription', { kind: 'subscription', checkoutId: 'a-B_9' }],
    ['glimbra://open?kind=credit&checkout_id=ch_123', null],
    ['glimbra://open?kind=credits', null],
    ['glimbra://open?kind=credits&checkout_id=', null],
    ['glimbra://open?kind=credits&checkout_id=a%20b', null],
    ['glimbra://open?kind=credits&checkout_id=ch_123%0A', null],
    ['glimbra://other?kind=credits&checkout_id=ch_123', null],
    [`glimbra://open?kind=credits&checkout_id=${'a'.repeat(129)}`, null],
    [`glimbra://open?kind=credits&checkout_id=${'a'.repeat(128)}`, { kind: 'credits', checkoutId: 'a'.repeat(128) }],
    ['https://open?kind=credits&checkout_id=ch_123', null],
    ['open', null],
  ])('report a payment only if the link is valid: %s', (link, paymentReturn) => {
    expect(parseDesktopPaymentDeepLink(link)).toEqual(paymentReturn);
  });
});

it('recognises its own links among other arguments', () => {
  const args = ['/usr/bin/node', 'main.js', '--tray', 'https://a.example', 'C:\\glimbra', 'glimbra:', 'GLIMBRA://x'];
  expect(args.filter(isDesktopDeepLink)).toEqual(['glimbra:', 'GLIMBRA://x']);
});
