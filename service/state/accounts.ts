import { createUniqueId } from '@/lib/utils/random-token';
import { DailyInteractions } from './agent-access';
import { nextTimestamp } from './clock';
import type { Conversation } from './conversations';
import { EditSets } from './edit-sets';
import { ExportHistory } from './history';
import { ImageLibrary } from './images';
import { Invitations } from './invitations';
import { SegmentSets } from './segment-sets';
import type { Upscale } from './upscales';
import { type Amounts, Wallet } from './wallet';

export interface AiSettings {
  preferredModel: string | null;
  batchSize: number | null;
  aiEditHistoryPromptReference: boolean;
}

export interface Account {
  readonly id: string;
  email: string;
  name: string;
  password: string;
  emailVerified: boolean;
  readonly createdAt: number;
  updatedAt: number;
  /** Null without a subscription. */
  tier: number | null;
  readonly isSystem: boolean;
  readonly wallet: Wallet;
  readonly images: ImageLibrary;
  readonly history: ExportHistory;
  readonly preferences: Map<string, string>;
  readonly aiSettings: AiSettings;
  readonly invitations: Invitations;
  /** Maps the browser's credential ids to the ids that the service shows to clients. */
  readonly passkeys: Map<string, string>;
  verificationSentAt: number;
  readonly conversations: Map<string, Conversation>;
  readonly dailyInteractions: DailyInteractions;
  readonly editSets: EditSets;
  readonly segmentSets: SegmentSets;
  /** Oldest first. */
  readonly upscales: Upscale[];
  /** The responses to paid orders, by the `requestId` of the order. */
  readonly orderResponses: Map<string, OrderResponse>;
  /** The ids of all icon sets for which a sheet was ever ordered. */
  readonly knownSets: Set<string>;
}

/** The response to a paid order. Has no `jobId` when an existing result was returned. */
export interface OrderResponse {
  readonly creditsRemaining: number;
  readonly jobId?: string;
}

export interface NewAccount {
  readonly id?: string;
  readonly email: string;
  readonly name: string;
  readonly password: string;
  readonly emailVerified?: boolean;
  readonly tier?: number;
  readonly isSystem?: boolean;
  readonly credits?: Partial<Amounts>;
  readonly createdAt?: number;
}

export class Accounts {
  private readonly byId = new Map<string, Account>();

  add({ email, name, password, isSystem = false, ...details }: NewAccount): Account {
    const createdAt = details.createdAt ?? nextTimestamp();
    const account: Account = {
      id: details.id ?? `user_${createUniqueId()}`,
      email,
      name,
      password,
      emailVerified: details.emailVerified ?? true,
      createdAt,
      updatedAt: createdAt,
      tier: details.tier ?? null,
      isSystem,
      wallet: new Wallet(details.credits),
      images: new ImageLibrary(),
      history: new ExportHistory(),
      preferences: new Map(),
      aiSettings: { preferredModel: null, batchSize: null, aiEditHistoryPromptReference: true },
      invitations: new Invitations(isSystem),
      passkeys: new Map(),
      verificationSentAt: 0,
      conversations: new Map(),
      dailyInteractions: new DailyInteractions(),
      editSets: new EditSets(),
      segmentSets: new SegmentSets(),
      upscales: [],
      orderResponses: new Map(),
      knownSets: new Set(),
    };
    this.byId.set(account.id, account);
    return account;
  }

  get(id: string): Account | undefined {
    return this.byId.get(id);
  }

  findByEmail(email: string): Account | undefined {
    const normalized = email.trim().toLowerCase();
    return this.list().find((account) => account.email.toLowerCase() === normalized);
  }

  list(): Account[] {
    return [...this.byId.values()];
  }

  remove(account: Account): void {
    this.byId.delete(account.id);
  }
}
