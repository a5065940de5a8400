import type { LucideIcon } from 'lucide-react';
import { useMemo } from 'react';
import type { ToolImage } from '@/components/materials';
import { useLanguage } from '@/i18n';
import { type ImageToolId, imageTools } from './image-tools';
import { openImageTool } from './open-image-tool';

export interface OfferedImageTool {
  readonly id: ImageToolId;
  readonly icon: LucideIcon;
  readonly label: string;
  readonly shortLabel: string;
  /** Without `image`, the tool works on the editor's image. */
  readonly open: (image?: ToolImage) => void;
}

export interface OfferedImageTools {
  readonly edit: OfferedImageTool;
  readonly vectorize: OfferedImageTool;
  /** All other tools. Menus group them under "AI Edit". */
  readonly ai: readonly OfferedImageTool[];
}

const IDS = Object.keys(imageTools) as readonly ImageToolId[];
const AI_IDS = IDS.filter((id) => id !== 'edit' && id !== 'vectorize');

/** Returns the tools with labels in the user's language. */
export function useImageTools(): OfferedImageTools {
  const { t } = useLanguage();
  return useMemo(() => {
    const offer = (id: ImageToolId): OfferedImageTool => {
      const { icon, label, shortLabel } = imageTools[id];
      const open = (image?: ToolImage) => void openImageTool(id, t, image);
      return { id, icon, label: label(t), shortLabel: shortLabel(t), open };
    };
    return {
      edit: offer('edit'),
      vectorize: offer('vectorize'),
      ai: AI_IDS.map(offer),
    };
  }, [t]);
}
