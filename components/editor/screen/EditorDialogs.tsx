import { ImageToolMenuItems } from '@/components/ai';
import { HistoryDialog, MaterialsLibrary } from '@/components/materials';
import { dialogOnDemand, useMountOnFirstOpen } from '@/components/ui';
import type { PlatformPreset } from '@/lib/generator/presets';
import { useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';
import { selectEditorMaterial } from '../import/current-image';
import { restoreHistoryEntry } from '../import/restore-history-entry';
import { FlagDialog } from './FlagDialog';
import type { EditorAccount } from './use-editor-account';

const IconSizeSelectorDialog = dialogOnDemand(
  async () => (await import('../size-selector/IconSizeSelectorDialog')).IconSizeSelectorDialog,
);

export interface EditorDialogsProps {
  readonly presets: readonly PlatformPreset[];
  readonly account: EditorAccount;
}

export function EditorDialogs({ presets, account }: EditorDialogsProps) {
  return (
    <>
      <FlagDialog name="sizeSelector">{(control) => <SizeSelector {...control} presets={presets} />}</FlagDialog>
      <FlagDialog name="materialsLibrary" onClose={endReferenceSelection}>
        {(control) => <Library {...control} account={account} />}
      </FlagDialog>
    </>
  );
}

interface Control {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

function SizeSelector({ presets, ...control }: Control & Pick<EditorDialogsProps, 'presets'>) {
  const { selectedPresets, selectedSizes, setSelectedSizes, customSizes, setCustomSizes } = useEditorStore();
  return (
    <IconSizeSelectorDialog
      {...control}
      presets={presets}
      selectedPresets={selectedPresets}
      selectedSizes={selectedSizes}
      onSelectedSizesChange={setSelectedSizes}
      customSizes={customSizes}
      onCustomSizesChange={setCustomSizes}
    />
  );
}

interface LibraryProps extends Control {
  readonly account: EditorAccount;
}

function Library({ account, ...control }: LibraryProps) {
  const { materialsLibraryMode, referenceSelectCallback, initialSelectedUrls } = useUiStore();
  const isMulti = materialsLibraryMode === 'multi';
  return (
    <MaterialsLibrary
      {...control}
      ImageToolMenuItems={ImageToolMenuItems}
      onSelectImage={selectEditorMaterial}
      onSelectMultiple={(isMulti && referenceSelectCallback) || undefined}
      multiSelectEnabled={isMulti}
      initialSelectedUrls={initialSelectedUrls}
      hasCloudSubscription={account.isSignedIn}
      userId={account.user?.id ?? null}
    />
  );
}

export function ExportHistory(control: Control) {
  const isMounted = useMountOnFirstOpen(control.open);
  return isMounted && <HistoryDialog {...control} hideTrigger onRestore={restoreHistoryEntry} />;
}

function endReferenceSelection(): void {
  const ui = useUiStore.getState();
  ui.setMaterialsLibraryMode('single');
  ui.setReferenceSelectCallback(null);
  ui.setInitialSelectedUrls([]);
}
