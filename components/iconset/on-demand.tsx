/** The workspace, whose code is loaded when it is first shown. */
import { onDemand } from '@/components/ui';

export type { IconSetWorkspaceProps } from './workspace/IconSetWorkspace';

const Placeholder = () => <div className="min-w-0 flex-1" />;

export const IconSetWorkspace = onDemand(
  async () => (await import('./workspace/IconSetWorkspace')).IconSetWorkspace,
  Placeholder,
);
