import { isRecord, numberOrNull, toNumber } from '@/lib/utils/records';

export interface InvitationCodeRecord {
  readonly id: string;
  readonly code: string;
  /** "active", "used", "expired", "revoked", or a value that a newer service has added. */
  readonly status: string;
  readonly isReusable: boolean;
  /** Null when there is no limit. */
  readonly maxUses: number | null;
  readonly usesCount: number;
  readonly createdAt: string | number | null;
}

export interface InvitationStats {
  /** How many codes the user may still create. */
  readonly remaining: number;
}

export interface InvitationList {
  readonly codes: readonly InvitationCodeRecord[];
  readonly stats: InvitationStats;
  /** System users have no quota, and can create reusable codes. */
  readonly isSystemUser: boolean;
}

export function readInvitationList(data: unknown): InvitationList {
  const { codes, stats, isSystemUser } = isRecord(data) ? data : {};
  return {
    codes: Array.isArray(codes) ? codes.filter(isRecord).map(readCode) : [],
    stats: { remaining: isRecord(stats) ? toNumber(stats.remaining) : 0 },
    isSystemUser: isSystemUser === true,
  };
}

function readCode({ id, code, status, isReusable, maxUses, usesCount, createdAt }: Record<string, unknown>) {
  return {
    id: String(id),
    code: String(code),
    status: String(status),
    isReusable: isReusable === true,
    maxUses: numberOrNull(maxUses),
    usesCount: toNumber(usesCount),
    createdAt: typeof createdAt === 'string' ? createdAt : numberOrNull(createdAt),
  };
}
