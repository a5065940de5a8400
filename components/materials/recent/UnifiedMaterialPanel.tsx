import { ChevronRight, Images, Upload } from 'lucide-react';
import { type ComponentType, useRef, type WheelEvent } from 'react';
import { Badge, Button, PanelHeader, Spinner, Thumbnail, useFileDrop, useSlidingRows } from '@/components/ui';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import { useLabelTexts, useLanguage } from '@/i18n';
import { isSvgMaterial } from '@/lib/materials/library-texts';
import { getRecentKey, type RecentMaterialItem } from '@/lib/materials/recent-items';
import { cn } from '@/lib/utils/cn';
import { DeleteMaterialsDialog } from '../DeleteMaterialsDialog';
import type { ImageToolMenuItemsProps } from '../image-tool-menu';
import { MaterialImage } from '../MaterialImage';
import { useArrowNavigation } from '../use-arrow-navigation';
import { RecentMenu } from './RecentMenu';
import { usePendingUploads } from './use-pending-uploads';
import { useRecentActions } from './use-recent-actions';
import { useRecentMaterials } from './use-recent-materials';

export interface UnifiedMaterialPanelProps {
  /** For the context menu of an image. */
  readonly ImageToolMenuItems: ComponentType<ImageToolMenuItemsProps>;
  readonly onSelectMaterial: (url: string, id: string, kind: CloudMaterialKind, displayName?: string | null) => void;
  readonly initialMaterials: readonly RecentMaterialItem[];
  readonly onUpload: (files: readonly File[]) => void;
  readonly onOpenLibrary?: () => void;
  readonly selectedImageUrl: string | null;
  readonly isSignedIn: boolean;
  readonly canSyncToCloud: boolean;
  readonly hasCloudSubscription: boolean;
  readonly userId: string | null;
}

const SUPPORTED_FILES = /\.(png|jpe?g|svg)$/i;

/** The images that the user worked with last, with a button to import more. */
export function UnifiedMaterialPanel(props: UnifiedMaterialPanelProps) {
  const { onSelectMaterial, onUpload, onOpenLibrary, selectedImageUrl, canSyncToCloud, isSignedIn } = props;
  const t = useLanguage().t.materials.recent;
  const { uploadNewImage } = useLabelTexts();
  const row = useRef<HTMLDivElement>(null);
  const { items, isLoading, markAsUsed } = useRecentMaterials({
    ...props,
    hasCloudSubscription: isSignedIn && props.hasCloudSubscription,
  });
  usePendingUploads(isSignedIn ? props.userId : null, canSyncToCloud);
  const { tabStop, listProps } = useArrowNavigation(items.length, ['ArrowLeft', 'ArrowRight']);
  useSlidingRows(row);

  const select = (item: RecentMaterialItem) => {
    onSelectMaterial(item.imageUrl, item.id, item.type, item.displayName);
    markAsUsed(item);
    row.current?.scrollTo({ left: 0, behavior: 'smooth' });
  };
  const actions = useRecentActions(select, onUpload);
  // All files of the drop are passed on: the import reports unsupported ones by name.
  const { isOver, areaProps } = useFileDrop((files) => {
    const isSupported = files.some(({ name }) => SUPPORTED_FILES.test(name));
    if (isSupported) onUpload(files);
    return isSupported;
  });

  return (
    <section
      aria-label={t.title}
      {...areaProps}
      className={cn('relative', isOver && 'z-(--z-drop-zone) bg-panel outline-2 outline-primary -outline-offset-2')}
    >
      <PanelHeader icon={<Images />} title={t.title}>
        {onOpenLibrary && (
          <Button variant="ghost" size="sm" onClick={onOpenLibrary}>
            {t.fullLibrary}
            <ChevronRight />
          </Button>
        )}
      </PanelHeader>
      <RecentMenu
        items={items}
        ImageToolMenuItems={props.ImageToolMenuItems}
        onDownload={actions.download}
        onDelete={actions.askToDelete}
      >
        <div
          ref={row}
          className="relative -mt-1 flex gap-2 overflow-x-auto px-4 pt-1 pb-4 [scrollbar-width:none]"
          onWheel={scrollSideways}
          {...listProps}
        >
          <button
            type="button"
            title={uploadNewImage}
            onClick={actions.importImages}
            className="flex size-16 shrink-0 flex-col items-center justify-center gap-1 rounded-card border border-line-strong text-fg-muted text-meta transition-colors hover:border-primary-line hover:text-primary"
          >
            <Upload className="size-4" />
            {canSyncToCloud ? t.upload : t.select}
          </button>
          {isLoading && (
            <div className="flex size-16 shrink-0 items-center justify-center rounded-card bg-control text-fg-muted">
              <Spinner />
            </div>
          )}
          {items.map((item, index) => (
            <Thumbnail
              key={getRecentKey(item)}
              data-index={index}
              tabIndex={index === tabStop ? 0 : -1}
              label={item.displayName || t.title}
              selected={item.imageUrl === selectedImageUrl}
              className="group"
              onClick={() => select(item)}
            >
              <MaterialImage
                src={item.imageUrl}
                useThumbnail
                hoverScale
                preloadFullOnHover
                containerClassName="size-full"
                fetchPriority="low"
              />
              {isSvgMaterial(item) && <Badge className="absolute top-1 right-1 bg-canvas/80 text-fg">SVG</Badge>}
            </Thumbnail>
          ))}
        </div>
      </RecentMenu>
      <DeleteMaterialsDialog {...actions.deleteDialog} />
    </section>
  );
}

/** Lets a mouse wheel without a horizontal axis scroll the row. */
function scrollSideways({ currentTarget: row, deltaX, deltaY }: WheelEvent<HTMLDivElement>): void {
  if (deltaX === 0) row.scrollLeft += deltaY;
}
