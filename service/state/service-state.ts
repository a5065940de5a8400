// The service's accounts, sessions, jobs and other data. They are created anew at each start and by each reset.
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
  /** The duration of a job in milliseconds. */
  readonly jobMs: number;
  /** Folder of the update feed. */
  readonly feed: string | null;
  /** Folder of the model files. */
  readonly models: string | null;
  /** Prints the emails that the service would send. */
  readonly print: (text: string) => void;
}

export interface VersionPolicy {
  readonly minimumVersion: string | null;
  /** When false, the application learns of the minimum only from a refused request. */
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
  /** Pending passkey challenges. The value is the account that adds a passkey, or null for a sign-in. */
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

  recordSignIn(account: Account): void {
    this.lastSignedIn = account;
  }

  /** The account with this email address. By default, the one that signed in last. */
  getNamedAccount(email?: string): Account {
    const account =
      email === undefined ? (this.lastSignedIn ?? this.accounts.list()[0]) : this.accounts.findByEmail(email);
    if (account) return account;
    throw new Error(`There is no account "${email}".`);
  }

  /** Creates an account's initial content on its first use. */
  prepare(account: Account): Promise<void> {
    const filling = this.filled.get(account) ?? fillSeedAccount(account);
    this.filled.set(account, filling);
    return filling;
  }

  stop(): void {
    this.jobs.stop();
  }
}
