// All that the service remembers. It is made anew at each start, and by a reset.
import { type Account, Accounts } from './accounts';
import { AgentTokens } from './agent-access';
import { Catalog } from './catalog';
import { Checkouts } from './checkouts';
import { Jobs } from './jobs';
import { LoginIntents } from './login-intents';
import { Outbox } from './outbox';
import { addSeedAccounts, fillSeedAccount } from './seeds';
import { Sessions } from './sessions';

export interface ServiceOptions {
  /** How long a picture takes. */
  readonly jobMs: number;
  /** Folder of the update feed. */
  readonly feed: string | null;
  /** Folder of the model files. */
  readonly models: string | null;
  /** Takes the mails that would have been sent. */
  readonly print: (text: string) => void;
}

export interface VersionPolicy {
  readonly minimumVersion: string | null;
  /** Without it the application learns of the minimum only when it is refused. */
  readonly isAnnounced: boolean;
}

export class ServiceState {
  readonly accounts = new Accounts();
  readonly sessions = new Sessions();
  readonly loginIntents = new LoginIntents();
  readonly catalog = new Catalog();
  readonly checkouts = new Checkouts();
  readonly outbox: Outbox;
  readonly agentTokens = new AgentTokens();
  /** Open questions to passkeys: null to sign in, else for the account that adds one. */
  readonly passkeyChallenges = new Map<string, Account | null>();
  readonly jobs: Jobs;
  versionPolicy: VersionPolicy = { minimumVersion: null, isAnnounced: true };
  private readonly filled = new Map<Account, Promise<void>>();
  private lastSignedIn: Account | null = null;

  constructor(readonly options: ServiceOptions) {
    this.jobs = new Jobs(options.jobMs);
    this.outbox = new Outbox(options.print);
    addSeedAccounts(this.accounts);
  }

  noteSignIn(account: Account): void {
    this.lastSignedIn = account;
  }

  /** The account that a test or a developer means. */
  getNamedAccount(email?: string): Account {
    const account =
      email === undefined ? (this.lastSignedIn ?? this.accounts.list()[0]) : this.accounts.findByEmail(email);
    if (account) return account;
    throw new Error(`There is no account "${email}".`);
  }

  /** Draws what the account holds, when it is first used. */
  prepare(account: Account): Promise<void> {
    const filling = this.filled.get(account) ?? fillSeedAccount(account);
    this.filled.set(account, filling);
    return filling;
  }

  stop(): void {
    this.jobs.stop();
  }
}
