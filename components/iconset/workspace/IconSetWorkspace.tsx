import { LayoutGrid } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { loadIconSetSheets } from '@/client/iconset/load-sheets';
import { getIconSetCollectionId, groupIconSetSheets, type IconSetSheet } from '@/client/iconset/sheets';
import { useIconSetGenerationRunner } from '@/client/iconset/use-icon-set-generation-runner';
import { renameIconSet, saveIconSetItemEdit } from '@/client/iconset/workspace/change-set';
import { dismissIconSetJob, loadIconSetLibrary } from '@/client/iconset/workspace/load-library';
import { handleIconSetQueueReply, loadIconSetBalance } from '@/client/iconset/workspace/queue-replies';
import { closeIconSetTab, getSetName, selectIconSet, type WorkspaceState } from '@/client/iconset/workspace/session';
import { RenameMaterialDialog } from '@/components/materials';
import { EmptyState, Spinner, useStableCallback } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { isIconSetModel, pickIconSetModel } from '@/lib/icon-set/icon-set-models';
import { describeError } from '@/lib/utils/describe-error';
import { useCreditsStore } from '@/stores/credits';
import { IconSetSidebar } from '../library/IconSetSidebar';
import { ComingIconCells } from '../preview/ComingIconCells';
import { SetPreview } from '../preview/SetPreview';
import { useIconSetTexts } from '../use-icon-set-texts';
import { calculatePrice, clearBrief, createBrief, createBriefSpec, getModelPrice, reuseBrief } from './brief';
import { DeleteSetDialog } from './DeleteSetDialog';
import { GenerationFooter } from './GenerationFooter';
import { GeneratorForm } from './GeneratorForm';
import { IconSetTabs } from './IconSetTabs';
import { RegenerateIconDialog } from './RegenerateIconDialog';
import { useComingIcons } from './use-coming-icons';
import { useWorkspaceSession } from './use-workspace-session';

export interface IconSetWorkspaceProps {
  /** Null for the guest. A new user needs a new workspace: give it a key. */
  readonly userId: string | null;
  readonly onSignIn: () => void;
  readonly onCredits: () => void;
  /** False while another workspace is shown. */
  readonly active?: boolean;
  /** Elements elsewhere in the window, for the tabs and the library. */
  readonly headerTarget?: HTMLElement | null;
  readonly sidebarTarget?: HTMLElement | null;
  /** Puts the tabs above the preview. */
  readonly tabsInPreview?: boolean;
  /** Leaves room for the buttons of the window above the library. */
  readonly windowsTitlebar?: boolean;
  readonly onSidebarCollapsedChange?: (isCollapsed: boolean) => void;
}

/** Describes, makes and keeps icon sets: the form, the open sets, and the library. */
export function IconSetWorkspace({
  userId,
  onSignIn,
  onCredits,
  active = true,
  headerTarget,
  sidebarTarget,
  tabsInPreview = false,
  windowsTitlebar = false,
  onSidebarCollapsedChange,
}: IconSetWorkspaceProps) {
  const t = useIconSetTexts();
  const runner = useIconSetGenerationRunner(userId);
  const session = useWorkspaceSession(userId, active, runner);
  const state = useStore(session.store);
  const { selected, openSet, tabs, models, areModelsLoading } = state;
  const { plan } = runner;

  const [brief, setBrief] = useState(() => createBrief(plan));
  const [exportSlot, setExportSlot] = useState<HTMLElement | null>(null);
  const [regenerated, setRegenerated] = useState<IconSetCrop | null>(null);
  const [renamed, setRenamed] = useState<IconSetSheet | null>(null);
  const [deleted, setDeleted] = useState<IconSetSheet | null>(null);
  const coming = useComingIcons(runner, state);

  const credits = useCreditsStore();
  const balance = userId && state.isBalanceFresh ? credits.balance : null;
  const model = pickIconSetModel(
    models.map(({ id }) => id),
    brief.outputFormat,
    brief.model,
  );
  const spec = createBriefSpec(brief, model);
  const sheetPrice = getModelPrice(models, model);
  const price = calculatePrice({ plan, spec, sheetPrice, balance });
  const setMessage = (message: string | null) => session.store.setState({ message });

  const startIconSetGeneration = () => {
    if (!userId) return onSignIn();
    if (areModelsLoading || runner.running || balance === null || sheetPrice === null) return;
    if (price.shortfall > 0) return onCredits();
    const wanted = plan?.spec ?? spec;
    const description = brief.direction.trim();
    if (!wanted || (!plan && !description) || !isIconSetModel(model)) return setMessage(t.validation);
    setMessage(null);
    const made = plan && state.sheets.find((sheet) => getIconSetCollectionId(sheet) === plan.id);
    if (made) selectIconSet(session, made);
    const { reference } = brief;
    const sentModel = plan?.model ?? model;
    void runner.run({
      spec: wanted,
      description,
      model,
      cost: sheetPrice,
      ...(reference && wanted.outputFormat !== 'svg' && { referenceImageData: [reference] }),
      onReply: (response, answer) => handleIconSetQueueReply(session, { response, answer, model: sentModel, texts: t }),
      onCompleted: () => {
        void loadIconSetLibrary(session);
        void loadIconSetBalance(session);
      },
    });
  };
  const beginNewSet = () => {
    setBrief(clearBrief);
    setMessage(null);
    selectIconSet(session, null);
  };
  const reuseIconSetBrief = async (sheet: IconSetSheet) => {
    const { signal } = session.lifetime;
    try {
      const sheets = await loadIconSetSheets(sheet, userId, signal, { allowOffline: true });
      signal.throwIfAborted();
      setBrief((current) => reuseBrief(current, sheet, sheets));
      setMessage(null);
    } catch (error) {
      if (!signal.aborted) setMessage(describeError(error));
    }
  };
  const renameShown = async (name: string) => {
    if (selected) await renameIconSet(session, name, selected, t);
    else setBrief((current) => ({ ...current, name }));
  };

  const entries = useLibraryEntries(state, session.removedIds);
  const open = useStableCallback((set: IconSetSheet) => selectIconSet(session, set));
  const reuse = useStableCallback((set: IconSetSheet) => void reuseIconSetBrief(set));
  const actions = useMemo(
    () => ({ onSelect: open, onReuse: reuse, onRename: setRenamed, onDelete: setDeleted }),
    [open, reuse],
  );

  const tabBar = (
    <IconSetTabs
      tabs={tabs}
      draftTitle={brief.name}
      selected={selected}
      onSelect={(sheet) => selectIconSet(session, sheet)}
      onClose={(id) => closeIconSetTab(session, id)}
      onNew={beginNewSet}
      onRename={renameShown}
      showTitleDivider={!tabsInPreview}
    />
  );
  const selectedId = selected && getIconSetCollectionId(selected);
  const shown = selected && openSet?.id === selectedId ? openSet : null;
  const sidebar = (
    <IconSetSidebar
      entries={entries}
      selectedId={selectedId}
      loading={state.isLoading}
      hasMore={state.hasMore}
      error={state.hasLoadError}
      activeJobs={state.activeJobs}
      failedJobs={state.failedJobs}
      signedIn={userId !== null || getDesktopBridge() !== undefined}
      resetKey={state.resetKey}
      onLoadMore={() => void loadIconSetLibrary(session, { more: true })}
      onRefresh={() => void loadIconSetLibrary(session, { reset: true })}
      onDismissJob={(jobId) => void dismissIconSetJob(session, jobId)}
      actions={actions}
      windowsTitlebar={windowsTitlebar}
      onCollapsedChange={onSidebarCollapsedChange}
      onExportSlot={setExportSlot}
    />
  );
  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col text-ui">
      {!tabsInPreview && (headerTarget ? createPortal(tabBar, headerTarget) : <TabHeader>{tabBar}</TabHeader>)}
      <div className="flex min-h-0 flex-1 max-[900px]:flex-col max-[900px]:overflow-y-auto">
        <GeneratorForm
          brief={brief}
          onChange={(part) => setBrief((current) => ({ ...current, ...part }))}
          onNew={beginNewSet}
          models={models}
          model={model}
          isLocked={plan !== null}
          isRunning={runner.running}
          userId={userId}
          onSignIn={onSignIn}
        >
          <GenerationFooter
            {...price}
            isSignedIn={userId !== null}
            balance={balance}
            hasBalanceError={credits.error !== null}
            isBalanceLoading={credits.isLoading}
            onRetryBalance={() => void loadIconSetBalance(session)}
            message={state.message ?? runner.error}
            plan={plan}
            isRunning={runner.running}
            areModelsLoading={areModelsLoading}
            onPause={runner.stop}
            onDiscard={runner.discard}
            onStart={startIconSetGeneration}
          />
        </GeneratorForm>
        <div className="flex min-w-0 flex-1 flex-col max-[900px]:min-h-120">
          {tabsInPreview && <TabHeader>{tabBar}</TabHeader>}
          {selected && shown ? (
            <SetPreview
              key={shown.id}
              url={selected.url}
              spec={shown.spec}
              materialId={shown.id}
              userId={userId}
              sheets={shown.sheets}
              memory={session.memory}
              exportTarget={exportSlot}
              hideTitle={tabsInPreview || Boolean(headerTarget)}
              onItemEdit={(icon, edit) => saveIconSetItemEdit(session, icon, edit, t)}
              onRegenerate={setRegenerated}
              comingIcons={coming?.collectionId === shown.id ? coming.list(shown.sheets) : undefined}
              replacedIcons={state.replacementJobs}
            />
          ) : selected ? (
            <EmptyState className="flex-1" media={<Spinner />} title={t.loading} />
          ) : coming && !state.sheets.some((sheet) => getIconSetCollectionId(sheet) === coming.collectionId) ? (
            <div className="min-h-0 flex-1 overflow-y-auto p-4">
              <div className="grid grid-cols-[repeat(auto-fill,minmax(112px,1fr))] gap-3">
                <ComingIconCells icons={coming.list([])} />
              </div>
            </div>
          ) : (
            <EmptyState className="flex-1" icon={<LayoutGrid />} title={t.empty} />
          )}
        </div>
        {!sidebarTarget && sidebar}
      </div>
      {sidebarTarget && createPortal(sidebar, sidebarTarget)}
      <RegenerateIconDialog
        session={session}
        target={regenerated}
        model={model}
        balance={balance}
        onSignIn={onSignIn}
        onCredits={onCredits}
        onClose={() => setRegenerated(null)}
      />
      <RenameMaterialDialog
        open={renamed !== null}
        onOpenChange={(isOpen) => !isOpen && setRenamed(null)}
        currentName={renamed ? getSetName(renamed) : ''}
        materialId={renamed?.id ?? ''}
        materialType="ai"
        maxLength={80}
        onRename={async (name) => {
          if (renamed) await renameIconSet(session, name, renamed, t);
        }}
      />
      <DeleteSetDialog session={session} target={deleted} onClose={() => setDeleted(null)} />
    </div>
  );
}

const TabHeader = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex h-header shrink-0 items-center border-line border-b px-4">{children}</div>
);

/** A set for each card. Sheets of the open set count that the library hasn't reached yet. */
function useLibraryEntries({ sheets, openSet }: WorkspaceState, removedIds: ReadonlySet<string>) {
  return useMemo(() => {
    const known = new Set(sheets.map(({ id }) => id));
    const isListed = openSet && sheets.some((sheet) => getIconSetCollectionId(sheet) === openSet.id);
    const others = isListed ? openSet.sheets.filter(({ id }) => !known.has(id) && !removedIds.has(id)) : [];
    return groupIconSetSheets([...sheets, ...others]);
  }, [sheets, openSet, removedIds]);
}
