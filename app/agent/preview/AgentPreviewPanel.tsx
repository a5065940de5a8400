import { PanelRightClose, Pencil } from 'lucide-react';
import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { Button, EmptyState, IconButton, PanelHeader, Select } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { isIconSetImage } from '@/lib/agent/conversation-images';
import { agentPreviewStateToProcessingOptions } from '@/lib/agent/preview-style';
import type { AgentMaterialGroup, AgentMaterialImage } from '@/lib/agent/records';
import { useAgentStore, useCurrentAgentIteration, useSelectedAgentImage } from '@/stores/agent';
import { WaitingText } from '../waiting';
import { PreviewImageCard } from './PreviewImageCard';
import { useEditorHandoff } from './use-editor-handoff';

/** Previews the conversation's images as finished icons. */
export function AgentPreviewPanel() {
  const { t } = useLanguage();
  const { preview } = t.agent;
  const { materialGroups, isPreviewCollapsed, setIsPreviewCollapsed } = useAgentStore(
    useShallow(({ materialGroups, isPreviewCollapsed, setIsPreviewCollapsed }) => ({
      materialGroups,
      isPreviewCollapsed,
      setIsPreviewCollapsed,
    })),
  );
  const count = materialGroups.length;
  return (
    <>
      <PanelHeader
        title={preview.title}
        badge={
          count > 0 && (
            <span className="text-fg-muted">{`(${count} ${count === 1 ? preview.group : preview.groups})`}</span>
          )
        }
      >
        <IconButton
          icon={<PanelRightClose />}
          label={t.common.close}
          onClick={() => setIsPreviewCollapsed(!isPreviewCollapsed)}
        />
      </PanelHeader>
      {count === 0 ? <NoImages /> : <Images groups={materialGroups} />}
    </>
  );
}

function NoImages() {
  const { preview } = useLanguage().t.agent;
  const isLoading = useAgentStore((state) => state.materialsLoading);
  if (!isLoading) return <EmptyState className="flex-1" title={preview.empty} />;
  return <WaitingText className="flex-1 justify-center">{preview.loading}</WaitingText>;
}

function Images({ groups }: { readonly groups: readonly AgentMaterialGroup[] }) {
  const { preview, tools } = useLanguage().t.agent;
  const iteration = useCurrentAgentIteration();
  const selected = useSelectedAgentImage();
  const handoff = useEditorHandoff();
  return (
    <>
      <Pickers groups={groups} />
      <div className="min-h-0 flex-1 overflow-y-auto px-4 py-3">
        {!iteration && <p className="text-fg-muted">{preview.noImages}</p>}
        {iteration && iteration.images.length === 0 && <WaitingText>{tools.generating}</WaitingText>}
        {iteration && iteration.images.length > 0 && (
          <ImageGrid images={iteration.images} selected={selected} handoff={handoff} />
        )}
      </div>
      {selected && (
        <div className="shrink-0 p-4 pt-2">
          <Button
            variant="primary"
            size="action"
            icon={<Pencil />}
            busy={handoff.isRunning}
            onClick={() => handoff.open(selected)}
          >
            {handoff.isRunning ? preview.exporting : preview.openInEditor}
          </Button>
        </div>
      )}
    </>
  );
}

const PROMPT_LENGTH = 20;

function Pickers({ groups }: { readonly groups: readonly AgentMaterialGroup[] }) {
  const { preview } = useLanguage().t.agent;
  const { selectedGroupIndex, selectedIterationIndex, setSelectedGroupIndex, setSelectedIterationIndex } =
    useAgentStore(
      useShallow(
        ({ selectedGroupIndex, selectedIterationIndex, setSelectedGroupIndex, setSelectedIterationIndex }) => ({
          selectedGroupIndex,
          selectedIterationIndex,
          setSelectedGroupIndex,
          setSelectedIterationIndex,
        }),
      ),
    );
  const iterations = groups[selectedGroupIndex]?.iterations ?? [];
  const groupOptions = groups.map(({ prompt }, index) => ({
    value: String(index),
    label: `${preview.group} ${index + 1}${prompt && ` - ${prompt.slice(0, PROMPT_LENGTH)}...`}`,
  }));
  const iterationOptions = iterations.map((_, index) => ({
    value: String(index),
    label: index === 0 ? preview.original : `${preview.edit} ${index}`,
  }));
  return (
    <div className="flex shrink-0 gap-2 px-4">
      <Select
        className="flex-1"
        label={preview.title}
        placeholder={preview.title}
        value={String(selectedGroupIndex)}
        onValueChange={(value) => setSelectedGroupIndex(Number(value))}
        options={groupOptions}
      />
      {iterations.length > 1 && (
        <Select
          className="w-28"
          label={preview.edit}
          placeholder={preview.original}
          value={String(selectedIterationIndex)}
          onValueChange={(value) => setSelectedIterationIndex(Number(value))}
          options={iterationOptions}
        />
      )}
    </div>
  );
}

interface ImageGridProps {
  readonly images: readonly AgentMaterialImage[];
  readonly selected: AgentMaterialImage | null;
  readonly handoff: ReturnType<typeof useEditorHandoff>;
}

function ImageGrid({ images, selected, handoff }: ImageGridProps) {
  const previewState = useAgentStore((state) => state.previewState);
  const isLoading = useAgentStore((state) => state.materialsLoading);
  const style = useMemo(() => agentPreviewStateToProcessingOptions(previewState), [previewState]);
  // Sheets of icon sets are shown in a panel of their own.
  const shown = images.filter((image) => !isIconSetImage(image));
  return (
    <div className={shown.length === 1 ? 'grid grid-cols-1' : 'grid grid-cols-2 gap-3'}>
      {shown.map((image, index) => (
        <PreviewImageCard
          key={image.aiImageId || image.id}
          image={image}
          place={index + 1}
          style={style}
          isSelected={image === selected}
          hasRing={shown.length > 1}
          disabled={handoff.isRunning || isLoading}
          onOpenEditor={() => handoff.open(image)}
        />
      ))}
    </div>
  );
}
