import type { DesktopStatus } from '@/desktop/shared/status';
import type { PageSession } from '@/stores/session';

/** Pages get a placeholder because the host keeps the real session. */
const PLACEHOLDER = 'desktop-remote-session';
const LIFETIME_MS = 30 * 24 * 60 * 60 * 1000;

/** Converts the host's status into a session for pages. Returns null unless a user is signed in. */
export function desktopStatusToSession({
  auth: { mode, user },
}: {
  readonly auth: Pick<DesktopStatus['auth'], 'mode' | 'user'>;
}): PageSession | null {
  if (mode !== 'signed-in' || !user) return null;
  const now = new Date();
  return {
    user: {
      id: user.id,
      name: user.name || user.email || 'Glimbra App User',
      email: user.email ?? '',
      emailVerified: true,
      image: null,
      createdAt: now,
      updatedAt: now,
    },
    session: {
      id: PLACEHOLDER,
      token: PLACEHOLDER,
      userId: user.id,
      expiresAt: new Date(now.getTime() + LIFETIME_MS),
      createdAt: now,
      updatedAt: now,
      ipAddress: null,
      userAgent: 'Glimbra App',
    },
  };
}
