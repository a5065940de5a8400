import { UPDATE_FEED_URL } from '@/config/deployment';
import { RELEASE } from './release';

/** What is fixed when the host is built or packaged. An empty text means "none"; the environment can override each of them. */
export const BUILD_VALUES: Readonly<
  Record<
    | 'apiTarget'
    | 'localApiUrl'
    | 'updateFeedUrl'
    | 'appVersion'
    | 'buildNumber'
    | 'crashReportDsn'
    | 'crashReportTracesSampleRate',
    string
  >
> = {
  apiTarget: 'production',
  localApiUrl: '',
  updateFeedUrl: UPDATE_FEED_URL,
  appVersion: RELEASE?.version ?? '',
  buildNumber: '32.1',
  crashReportDsn: '',
  crashReportTracesSampleRate: '',
};
