// Controls the service from tests, either from within the same process or by POST /test/<name>.
import type { FaultInjector, PlannedDelay, PlannedResponse } from './server/fault-injector';
import type { JobSockets, SocketDrop } from './server/job-sockets';
import type { LoggedRequest, RequestLog } from './server/request-log';
import { isRunning, type PredictionEnd } from './state/jobs';
import type { Mail } from './state/outbox';
import type { ServiceState } from './state/service-state';

interface AccountChoice {
  /** By default, the account that signed in last. */
  readonly email?: string;
}

export interface JobEnd extends AccountChoice {
  /** By default, the oldest running job. */
  readonly jobId?: string;
  readonly predictionId?: string;
  readonly status: PredictionEnd | 'cancelled';
  readonly lastError?: string;
}

export interface PaymentEnd extends AccountChoice {
  readonly checkoutId: string;
  readonly outcome: 'paid' | 'cancelled';
  readonly packageId?: string;
}

export interface ServiceHandles {
  /** Sends this response to the next matching requests. They have no other effect unless `afterEffect` is set. */
  answerNext(response: PlannedResponse): void;
  delay(delay: PlannedDelay): void;
  /** Completes the newest open sign-in of the application, or else the next one. */
  signIn(choice?: AccountChoice): void;
  /** Expires the account's session cookies, and with `credential` also the credentials of its devices. */
  expireSession(options?: AccountChoice & { readonly credential?: boolean }): void;
  /** Revokes a device as if from another one. By default, the account's last used device. */
  revokeDevice(options?: AccountChoice & { readonly deviceId?: string }): void;
  requireVersion(policy: { readonly minimumVersion: string | null; readonly announce?: boolean }): void;
  /** Keeps all jobs in `processing` while `hold` is true. */
  holdJobs(options: { readonly hold: boolean }): void;
  endJob(end: JobEnd): Promise<void>;
  dropSocket(drop?: AccountChoice & SocketDrop): void;
  setCredits(options: AccountChoice & { readonly credits: number }): void;
  /** Changes the price of a model, including the one in the catalogue. */
  setPrice(price: { readonly model: string; readonly costMultiplier: number }): void;
  /** Pays or cancels a checkout as if on its page. The default package has 200 credits. */
  pay(payment: PaymentEnd): void;
  /** Makes the agent's next request fail with an expired token. */
  expireAgentToken(): void;
  /** Sets the number of interactions with the agent that the account has left today. */
  setDailyLimit(options: AccountChoice & { readonly remaining: number }): void;
  /** The emails that the service would have sent, oldest first. */
  outbox(): readonly Mail[];
  /** The requests that the service has received, oldest first. */
  requests(filter?: { readonly path?: string }): LoggedRequest[];
  reset(): void;
}

export interface HandleParts {
  readonly faults: FaultInjector;
  readonly log: RequestLog;
  readonly sockets: JobSockets;
  readonly getState: () => ServiceState;
  readonly reset: () => void;
}

export function createHandles({ faults, log, sockets, getState, reset }: HandleParts): ServiceHandles {
  return {
    answerNext: (response) => faults.answerNext(response),
    delay: (delay) => faults.delay(delay),
    signIn({ email } = {}) {
      const state = getState();
      state.loginIntents.completeNewest(state.getNamedAccount(email));
    },
    expireSession({ email, credential = false } = {}) {
      const state = getState();
      const account = state.getNamedAccount(email);
      state.sessions.endAll(account);
      if (credential) for (const device of state.sessions.devicesOf(account)) device.expiresAt = 0;
    },
    revokeDevice({ email, deviceId } = {}) {
      const state = getState();
      const { sessions } = state;
      const device = deviceId ? sessions.device(deviceId) : sessions.devicesOf(state.getNamedAccount(email))[0];
      if (!device) throw new Error('There is no such device.');
      sessions.revokeDevice(device);
    },
    requireVersion({ minimumVersion, announce = true }) {
      getState().versionPolicy = { minimumVersion, isAnnounced: announce };
    },
    holdJobs: ({ hold }) => getState().jobs.hold(hold),
    async endJob({ email, jobId, predictionId, status, lastError }) {
      const { jobs } = getState();
      const account = getState().getNamedAccount(email);
      const job = jobId
        ? jobs.job(account, jobId)
        : predictionId
          ? jobs.prediction(account, predictionId)?.job
          : jobs.jobsOf(account).find(({ predictions }) => predictions.some(isRunning));
      if (!job) throw new Error('There is no such job.');
      if (status === 'cancelled') {
        await jobs.cancel(job, lastError);
        return;
      }
      const ended = job.predictions.filter(({ id }) => predictionId === undefined || id === predictionId);
      await Promise.all(ended.map((prediction) => jobs.end(prediction, status, lastError)));
    },
    dropSocket: ({ email, ...drop } = {}) => sockets.drop(getState().getNamedAccount(email), drop),
    setCredits: ({ email, credits }) => getState().getNamedAccount(email).wallet.setBalance(credits),
    setPrice: ({ model, costMultiplier }) => getState().catalog.setPrice(model, costMultiplier),
    pay({ email, checkoutId, outcome, packageId = 'CREDITS_200' }) {
      const { checkouts } = getState();
      const checkout = checkouts.open(getState().getNamedAccount(email), 'credits', checkoutId);
      checkouts.end(checkout, outcome, packageId);
    },
    expireAgentToken: () => getState().agentTokens.expire(),
    setDailyLimit: ({ email, remaining }) =>
      getState().getNamedAccount(email).dailyInteractions.setRemaining(remaining),
    outbox: () => getState().outbox.mails,
    requests: ({ path } = {}) => log.list(path),
    reset,
  };
}
