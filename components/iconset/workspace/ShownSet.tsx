import { LayoutGrid } from 'lucide-react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { getIconSetCollectionId, type IconSetSheet } from '@/client/iconset/sheets';
import type { IconSetGeneration } from '@/client/iconset/use-icon-set-generation-runner';
import { saveIconSetItemEdit } from '@/client/iconset/workspace/change-set';
import type { WorkspaceSession, WorkspaceState } from '@/client/iconset/workspace/session';
import { EmptyState, Spinner } from '@/components/ui';
import type { IconSetCell } from '@/lib/icon-set/crops';
import { PendingIconCells } from '../preview/PendingIconCells';
import { SetPreview } from '../preview/SetPreview';
import { useIconSetTexts } from '../use-icon-set-texts';
import { usePendingIcons } from './use-pending-icons';

export interface ShownSetProps {
  readonly session: WorkspaceSession;
  readonly runner: IconSetGeneration;
  readonly exportTarget: HTMLElement | null;
  readonly hideTitle: boolean;
  readonly onRegenerate: (icon: IconSetCell) => void;
}

/** The set of the selected tab. Without a selected tab, placeholders for the icons that are being generated. */
export function ShownSet({ session, runner, exportTarget, hideTitle, onRegenerate }: ShownSetProps) {
  const t = useIconSetTexts();
  const pickShown = ({ selected, openSet, sheets, replacementJobs, activeJobs, failedJobs }: WorkspaceState) => ({
    selected,
    openSet,
    sheets,
    replacementJobs,
    activeJobs,
    failedJobs,
  });
  const state = useStore(session.store, useShallow(pickShown));
  const unfinishedSet = usePendingIcons(runner, state);
  const pendingSet = unfinishedSet && !session.deletedSets.has(unfinishedSet.collectionId) ? unfinishedSet : null;
  const { selected, openSet, sheets, replacementJobs } = state;
  if (selected && openSet?.id === getIconSetCollectionId(selected)) {
    return (
      <SetPreview
        key={openSet.id}
        url={selected.url}
        spec={openSet.spec}
        materialId={openSet.id}
        userId={session.userId}
        sheets={openSet.sheets}
        memory={session.memory}
        exportTarget={exportTarget}
        hideTitle={hideTitle}
        onItemEdit={(icon, edit) => saveIconSetItemEdit(session, icon, edit, t)}
        onRegenerate={onRegenerate}
        pendingIcons={pendingSet?.collectionId === openSet.id ? pendingSet.list(openSet.sheets) : undefined}
        replacedIcons={replacementJobs}
      />
    );
  }
  const isPending = (sheet: IconSetSheet) => getIconSetCollectionId(sheet) === pendingSet?.collectionId;
  if (selected && !isPending(selected)) return <EmptyState className="flex-1" media={<Spinner />} title={t.loading} />;
  if (!pendingSet || (!selected && sheets.some(isPending))) {
    return <EmptyState className="flex-1" icon={<LayoutGrid />} title={t.empty} />;
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-4">
      <div className="grid grid-cols-[repeat(auto-fill,minmax(112px,1fr))] gap-3">
        <PendingIconCells icons={pendingSet.list([])} />
      </div>
    </div>
  );
}
