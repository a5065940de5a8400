import type { PageSession } from '../session';

export function sampleSession(
  userId: string,
  user: Partial<PageSession['user']> = {},
  token = 'placeholder',
): PageSession {
  const now = new Date();
  return {
    user: {
      id: userId,
      name: 'Ada',
      email: 'ada@glimbra.example',
      emailVerified: true,
      image: null,
      createdAt: now,
      updatedAt: now,
      ...user,
    },
    session: {
      id: token,
      token,
      userId,
      expiresAt: now,
      createdAt: now,
      updatedAt: now,
      ipAddress: null,
      userAgent: null,
    },
  };
}
