// An account's invitation codes, with which other people can sign up.
import { createUniqueId } from '@/lib/utils/random-token';
import { conflict, notFound, Refusal } from '../server/refusal';
import { nextTimestamp } from './clock';

/**
 * Limits how many codes an account can create and tracks each code from creation to its last use.
 * The quota isn't stored but computed from the list of codes, so a status change can alter what
 * remains.
 */
const QUOTA = 5;
/** The remaining number reported to accounts without a quota. */
const UNLIMITED = 1000;

export interface Invitation {
  readonly id: string;
  readonly code: string;
  status: 'active' | 'used' | 'expired' | 'revoked';
  readonly isReusable: boolean;
  /** Null for an unlimited number. */
  readonly maxUses: number | null;
  usesCount: number;
  readonly createdAt: number;
}

export class Invitations {
  /** Oldest first. */
  readonly codes: Invitation[] = [];

  constructor(private readonly isUnlimited: boolean) {}

  get remaining(): number {
    if (this.isUnlimited) return UNLIMITED;
    // Used codes still count, while revoking one frees its place: with three active, one used and
    // one revoked code, 5 - 4 = 1 remains. The lower bound matters because `add` can exceed the
    // quota.
    return Math.max(QUOTA - this.codes.filter(({ status }) => status !== 'revoked').length, 0);
  }

  create(): Invitation {
    if (this.remaining === 0) throw new Refusal(403, 'You have no invitation codes left.');
    return this.add({ code: createCode(), isReusable: false, maxUses: 1 });
  }

  /**
   * Doesn't check the quota; `create` does that. The given fields are spread last, so they
   * override the defaults.
   */
  add(invitation: Pick<Invitation, 'code' | 'isReusable' | 'maxUses'> & Partial<Invitation>): Invitation {
    const added: Invitation = {
      id: createUniqueId(),
      status: 'active',
      usesCount: 0,
      createdAt: nextTimestamp(),
      ...invitation,
    };
    this.codes.push(added);
    return added;
  }

  revoke(id: string): void {
    const invitation = this.codes.find((candidate) => candidate.id === id);
    if (!invitation) throw notFound('There is no such invitation code.');
    // A reusable code stays 'active' until its last use, so it can still be revoked after some
    // uses.
    if (invitation.status === 'used') throw conflict('This invitation code has been used already.');
    invitation.status = 'revoked';
  }

  /**
   * Counts the use without looking at the status, so callers decide whether the code is valid.
   * With `maxUses` 3, the third call sets 'used'.
   */
  redeem(invitation: Invitation): void {
    invitation.usesCount += 1;
    if (invitation.maxUses !== null && invitation.usesCount >= invitation.maxUses) invitation.status = 'used';
  }
}

/**
 * 32 characters, without I, O, 0 and 1. As 256 is a multiple of 32, the remainder favours no
 * character; byte 37 gives index 5, 'F'.
 */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

export const createCode = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => LETTERS[byte % LETTERS.length]).join('');
