import type { AgentPreviewState } from '@/lib/agent/preview-state';
import type { AgentMaterialImage } from '@/lib/agent/records';

export interface AgentExportResult {
  readonly status: 'downloaded' | 'cancelled';
  /** False when the user closed the dialog without saving. */
  readonly downloaded: boolean;
  readonly fileName: string;
  readonly bytes: number;
  readonly platform: string;
  readonly imageId: string;
}

export async function exportAgentMaterial(
  _image: AgentMaterialImage,
  _platform: string,
  _format: string | undefined,
  _previewState: AgentPreviewState,
  _signal?: AbortSignal,
): Promise<AgentExportResult> {
  throw new Error('Export failed');
}
