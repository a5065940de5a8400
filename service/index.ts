// A stand-in for the remote service, for tests and local runs. It is never part of a build.
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { createHandles, type ServiceHandles } from './handles';
import { accountRoutes } from './routes/account';
import { agentRoutes } from './routes/agent';
import { agentChatRoutes } from './routes/agent-chat';
import { agentToolRoutes } from './routes/agent-tools';
import { billingRoutes } from './routes/billing';
import { browserSignInRoutes } from './routes/browser-sign-in';
import { checkoutPageRoutes } from './routes/checkout-pages';
import { credentialRoutes } from './routes/credentials';
import { desktopSignInRoutes } from './routes/desktop-sign-in';
import { downloadRoutes } from './routes/downloads';
import { generationQueueRoutes } from './routes/generation-queue';
import { createHandleRoute } from './routes/handle-route';
import { historyRoutes } from './routes/history';
import { imageToolRoutes } from './routes/image-tools';
import { materialRoutes } from './routes/materials';
import { pageRoutes } from './routes/pages';
import { predictionRoutes } from './routes/predictions';
import { resultRoutes } from './routes/results';
import { segmentationRoutes } from './routes/segmentation';
import { FaultInjector } from './server/fault-injector';
import { createHttpServer } from './server/http-server';
import { JobSockets } from './server/job-sockets';
import { RequestLog } from './server/request-log';
import type { Route } from './server/routes';
import { type ServiceOptions, ServiceState } from './state/service-state';

/**
 * Built once per process and shared by each service started in it, so a handler has to reach the
 * data of its service through the call, as the account routes do with call.state.
 */
export const SERVICE_ROUTES: readonly Route[] = [
  ...desktopSignInRoutes,
  ...browserSignInRoutes,
  ...credentialRoutes,
  ...accountRoutes,
  ...billingRoutes,
  ...downloadRoutes,
  ...generationQueueRoutes,
  ...predictionRoutes,
  ...resultRoutes,
  ...imageToolRoutes,
  ...segmentationRoutes,
  ...materialRoutes,
  ...historyRoutes,
  ...agentRoutes,
  ...agentChatRoutes,
  ...agentToolRoutes,
  ...pageRoutes,
  ...checkoutPageRoutes,
];

export interface StartOptions extends Partial<ServiceOptions> {
  /** Any free port by default. */
  readonly port?: number;
}

export interface Service extends ServiceHandles {
  /** Such as `http://127.0.0.1:3000`. */
  readonly origin: string;
  close(): Promise<void>;
}

/**
 * Connects one state, fault injector, log and socket hub to an HTTP server on the loopback
 * address, and resolves once it listens. The given options are spread last and override the
 * defaults, even when one is explicitly undefined.
 */
export async function startService({ port = 0, ...options }: StartOptions = {}): Promise<Service> {
  const createState = () => new ServiceState({ jobMs: 20, feed: null, models: null, print: () => {}, ...options });
  let state = createState();
  // Passed on as a function because reset replaces the state. Whoever kept the object itself would
  // go on using the stopped one.
  const getState = () => state;
  const faults = new FaultInjector();
  const log = new RequestLog();
  const sockets = new JobSockets(getState, faults, log);
  sockets.subscribeTo(state);
  const handles = createHandles({
    faults,
    log,
    sockets,
    getState,
    // Faults, log and sockets are emptied in place because the running server holds references to
    // them. Only the state is replaced, built from the same options, and the sockets must
    // subscribe again because their subscription belonged to the old one. The origin stays valid.
    reset() {
      state.stop();
      sockets.closeAll();
      faults.clear();
      log.clear();
      state = createState();
      sockets.subscribeTo(state);
    },
  });
  const routes = [...SERVICE_ROUTES, createHandleRoute(handles)];
  const server = createHttpServer({ routes, faults, log, getState });
  sockets.listen(server);
  server.listen(port, '127.0.0.1');
  // With port 0 the system picks the port, so the address below can be read only after this event.
  // The wait rejects if the server reports an error first, such as a port in use.
  await once(server, 'listening');
  return {
    ...handles,
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      state.stop();
      sockets.closeAll();
      // Listens before closing so that the event can't be missed. The server closes only when its
      // connections have ended, hence the call that cuts them. That call leaves out upgraded
      // WebSocket connections, which is why the sockets are closed first.
      const closed = once(server, 'close');
      server.close();
      server.closeAllConnections();
      await closed;
    },
  };
}
