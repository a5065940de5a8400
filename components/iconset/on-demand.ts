/** The workspace, whose code is loaded when it is first shown. */
import { onDemand } from '@/components/ui';

export type { IconSetWorkspaceProps } from './workspace/IconSetWorkspace';

export const IconSetWorkspace = onDemand(async () => (await import('./workspace/IconSetWorkspace')).IconSetWorkspace);
