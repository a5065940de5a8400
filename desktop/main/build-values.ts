import { CRASH_REPORT_DSN, UPDATE_FEED_URL } from '@/config/deployment';
import { RELEASE } from './release';

/** Values fixed when the host is built or packaged. An empty string means "none"; the environment can override each. */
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
  crashReportDsn: CRASH_REPORT_DSN,
  crashReportTracesSampleRate: '',
};
