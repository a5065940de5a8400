import { ChevronRight, Images, Upload } from 'lucide-react';
import type { ComponentType, WheelEvent } from 'react';
import { triggerRecentMaterialsUpdate } from '@/client/materials/material-events';
import type { ImageToolMenuItemsProps } from '@/components/ai';
import { Button, PanelHeader, Thumbnail } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { useLanguage } from '@/i18n';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import { MaterialImage } from '../MaterialImage';
import { type RecentMaterialItem, toRecentItem, useRecentMaterials } from './use-recent-materials';

export interface UnifiedMaterialPanelProps {
  /** For the context menu of an image. */
  readonly ImageToolMenuItems: ComponentType<ImageToolMenuItemsProps>;
  readonly onSelectMaterial: (url: string, id: string, kind: CloudMaterialKind, displayName?: string | null) => void;
  readonly initialMaterials: readonly LibraryMaterialItem[];
  readonly onUpload: (files: readonly File[]) => void;
  readonly onOpenLibrary?: () => void;
  readonly selectedImageUrl: string | null;
  readonly isSignedIn: boolean;
  readonly canSyncToCloud: boolean;
  readonly hasCloudSubscription: boolean;
  readonly userId: string | null;
}

/** The images that the user worked with last, and the way to bring in new ones. */
export function UnifiedMaterialPanel({
  onSelectMaterial,
  onOpenLibrary,
  selectedImageUrl,
  canSyncToCloud,
  userId,
}: UnifiedMaterialPanelProps) {
  const t = useLanguage().t.materials.recent;
  const { items, markAsUsed } = useRecentMaterials(userId);
  const select = ({ imageUrl, id, type, displayName }: RecentMaterialItem) => {
    onSelectMaterial(imageUrl, id, type, displayName);
    markAsUsed(id);
  };
  const upload = async () => {
    try {
      const [first] = (await getDesktopBridge()?.materials.importFiles()) ?? [];
      if (!first) return;
      select(toRecentItem(first));
      triggerRecentMaterialsUpdate();
    } catch (error) {
      console.error('Failed to import images:', error);
    }
  };
  return (
    <section aria-label={t.title}>
      <PanelHeader icon={<Images />} title={t.title}>
        {onOpenLibrary && (
          <Button variant="ghost" size="sm" onClick={onOpenLibrary}>
            {t.fullLibrary}
            <ChevronRight />
          </Button>
        )}
      </PanelHeader>
      <div className="-mt-1 flex gap-2 overflow-x-auto px-4 pt-1 pb-4 [scrollbar-width:none]" onWheel={scrollSideways}>
        <button
          type="button"
          title="Upload new image"
          onClick={upload}
          className="flex size-16 shrink-0 flex-col items-center justify-center gap-1 rounded-card border border-line-strong text-fg-muted text-meta transition-colors hover:border-primary-line hover:text-primary"
        >
          <Upload className="size-4" />
          {canSyncToCloud ? t.upload : t.select}
        </button>
        {items.map((item) => (
          <Thumbnail
            key={item.id}
            label={item.displayName}
            selected={item.imageUrl === selectedImageUrl}
            className="group"
            onClick={() => select(item)}
          >
            <MaterialImage src={item.imageUrl} useThumbnail hoverScale preloadFullOnHover fetchPriority="low" />
          </Thumbnail>
        ))}
      </div>
    </section>
  );
}

/** A mouse wheel turns in one direction only. */
function scrollSideways({ currentTarget: row, deltaX, deltaY }: WheelEvent<HTMLDivElement>): void {
  if (deltaX === 0) row.scrollLeft += deltaY;
}
