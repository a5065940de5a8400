// A page whose fake host plays the service and its jobs, for tests of the dialogs that order jobs there.
import type { ReactNode } from 'react';
import { AIWebSocketProvider } from '@/client/ai/AIWebSocketProvider';
import { type FakeHost, type FakeResponses, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { AiJobSocketPhase, AiJobSocketState } from '@/desktop/shared/ai-jobs';
import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useToast } from '@/stores/toast';

const state = (phase: AiJobSocketPhase): AiJobSocketState => ({ phase, updatedAt: 1 });

type RouteResponse =
  RemoteApiResponse | ((request: RemoteApiRequest) => RemoteApiResponse | Promise<RemoteApiResponse>);

export interface JobPage {
  readonly host: FakeHost;
  /** The service's responses by method and path. Other requests get a 404. */
  readonly routes: Map<string, RouteResponse>;
  /** The requests so far, as "POST /api/upload". */
  readonly listRequests: () => readonly string[];
  /** Returns the JSON that was last sent to a route. */
  readonly readSent: (route: string) => unknown;
  /** Sends the socket's message about the end of a job. */
  readonly sendJobEnd: (
    predictionId: string,
    fields: { readonly status: string; readonly [field: string]: unknown },
  ) => void;
}

const getRoute = ({ method, url }: RemoteApiRequest) => `${method} ${url.replace(/\?.*/, '')}`;

/** Opens a page where the user "ada" is signed in and has 5 credits. `isConnected` is the state of the socket. */
export function openJobPage(isConnected: boolean, responses: FakeResponses = {}): JobPage {
  const phase = isConnected ? 'connected' : 'closed';
  const routes = new Map<string, RouteResponse>([
    ['GET /api/credits/balance', sampleResponse({ credits: 500 })],
    ['GET /api/user/preferences', sampleResponse({ preferences: {} })],
  ]);
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'materials.list': [],
    'sync.getMaterialByRemoteId': null,
    'sync.updateRemoteMaterialMetadata': null,
    'sync.importRemoteMaterial': sampleMaterial({ id: 'mat_9', assetUrl: 'glimbra-local://material/mat_9' }),
    'aiJobs.getState': state(phase),
    'aiJobs.connect': state(phase),
    'aiJobs.disconnect': state('closed'),
    'aiJobs.subscribe': state(phase),
    'aiJobs.unsubscribe': state(phase),
    'api.request': (request) => {
      const response = routes.get(getRoute(request)) ?? sampleResponse({}, 404);
      return typeof response === 'function' ? response(request) : response;
    },
    ...responses,
  });
  useSessionStore.getState().setSession(sampleSession('ada'));
  const listCalls = () => host.calls('api.request').map(([request]) => request);
  return {
    host,
    routes,
    listRequests: () => listCalls().map(getRoute),
    readSent: (route) => {
      const body = listCalls().findLast((request) => getRoute(request) === route)?.body;
      return body?.kind === 'text' ? JSON.parse(body.text) : body;
    },
    sendJobEnd: (predictionId, fields) =>
      host.send('aiJobs.onMessage', {
        type: `prediction_${fields.status}`,
        predictionId,
        timestamp: 1,
        ...fields,
      } as Parameters<typeof host.send<'aiJobs.onMessage'>>[1]),
  };
}

/** Real toasts would handle the Escape key. */
const Toasts = () => useToast().toasts.map(({ id, title }) => <p key={id}>{title}</p>);

export const JobPageFrame = ({ children }: { readonly children: ReactNode }) => (
  <TestLanguage>
    <AIWebSocketProvider>
      {children}
      <Toasts />
    </AIWebSocketProvider>
  </TestLanguage>
);
