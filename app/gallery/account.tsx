import { useState } from 'react';
import type { InvitationCodeRecord } from '@/client/account/invitation-codes';
import { InvitationDialog } from '@/components/account';
import { Button } from '@/components/ui';
import { showPage } from './show-page';

// For developers: invitation codes, at /gallery/account.html. `user=system` has no quota, `user=new` has no codes,
// `language=ja` shows another language.

const searchParams = new URLSearchParams(location.search);
const isSystemUser = searchParams.get('user') === 'system';
const code = (name: string, given: Partial<InvitationCodeRecord> = {}): InvitationCodeRecord => ({
  id: name,
  code: name,
  status: 'active',
  isReusable: false,
  maxUses: 1,
  usesCount: 0,
  createdAt: '2026-01-05T09:00:00.000Z',
  ...given,
});
const SYSTEM_CODES = [
  code('LAUNCH26', { isReusable: true, maxUses: null, usesCount: 41 }),
  code('WORKSHOP', { isReusable: true, maxUses: 30 }),
  code('AUTUMN25', { isReusable: true, maxUses: 100, usesCount: 100, status: 'used' }),
];
let codes = [
  ...(isSystemUser ? SYSTEM_CODES : []),
  code('K7QX2M9P'),
  code('B4TT0N5A', { status: 'used', usesCount: 1 }),
  code('R8WD1C3F', { status: 'expired' }),
  code('H2JL6V0Z', { status: 'revoked' }),
];
if (searchParams.get('user') === 'new') codes = [];

/** Fakes the service. */
const originalFetch = window.fetch;
window.fetch = async (input, options) => {
  const action = /^\/api\/auth\/invitation\/(.+)$/.exec(String(input))?.[1];
  if (!action) return originalFetch(input, options);
  await new Promise((resolve) => setTimeout(resolve, 600));
  const body = JSON.parse(String(options?.body ?? '{}'));
  const name = body.code ?? Math.random().toString(36).slice(2, 10).toUpperCase();
  if (action === 'revoke')
    codes = codes.map((entry) => (entry.id === body.codeId ? { ...entry, status: 'revoked' } : entry));
  if (action === 'create') codes = [code(name), ...codes];
  if (action === 'create-reusable') codes = [code(name, { isReusable: true, maxUses: body.maxUses }), ...codes];
  const remaining = 3 - codes.filter(({ status }) => status === 'active').length;
  return Response.json({ codes, stats: { remaining }, isSystemUser });
};

function Invitations() {
  const [isOpen, setIsOpen] = useState(true);
  return (
    <main className="flex h-dvh items-center justify-center">
      <Button onClick={() => setIsOpen(true)}>Invitation codes</Button>
      <InvitationDialog open={isOpen} onOpenChange={setIsOpen} />
    </main>
  );
}

await showPage(Invitations);
