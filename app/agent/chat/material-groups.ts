// Adds images to the conversation's material groups. Each group has iterations: the first images, then their edits.
import { isIconSetImage } from '@/lib/agent/conversation-images';
import type { AgentMaterialGroup, AgentMaterialImage, AgentMaterialIteration } from '@/lib/agent/records';
import { getCurrentAgentImageId, useAgentStore } from '@/stores/agent';

/** Identifies an iteration of a group, with the fields needed to create them. */
export interface IterationPlace {
  readonly materialGroupId: string;
  readonly iterationIndex: number;
  readonly groupIndex?: number;
  readonly prompt?: string;
  readonly model?: string;
  readonly editPrompt?: string;
}

/** Creates the group and the iteration unless they exist, and selects them. */
export function ensureMaterialIteration(place: IterationPlace): void {
  const { materialGroups } = useAgentStore.getState();
  const selectedImageId = getCurrentAgentImageId();
  setGroups(withIteration(materialGroups, place, (iteration) => iteration));
  selectMaterialIteration(place);
  useAgentStore.setState({ selectedImageId }); // until the new images arrive, or again if their job fails
}

/** Replaces an older image at the same position. */
export function placeGeneratedImage(place: IterationPlace, image: AgentMaterialImage): void {
  const { materialGroups } = useAgentStore.getState();
  setGroups(withIteration(materialGroups, place, (iteration) => withImage(iteration, image)));
  selectMaterialIteration(place);
}

function withImage(iteration: AgentMaterialIteration, image: AgentMaterialImage): AgentMaterialIteration {
  // The service's list may have added the image already, with more details.
  if (iteration.images.some(({ aiImageId }) => aiImageId === image.aiImageId)) return iteration;
  const others = iteration.images.filter(({ gridPosition }) => gridPosition !== image.gridPosition);
  return { ...iteration, images: [...others, image].sort((a, b) => a.gridPosition - b.gridPosition) };
}

/** Removes an iteration whose job failed, unless it holds images. */
export function removeMaterialIteration({ materialGroupId, iterationIndex }: IterationPlace): void {
  const { materialGroups } = useAgentStore.getState();
  const group = materialGroups.find(({ id }) => id === materialGroupId);
  const iteration = group?.iterations.find((entry) => entry.iterationIndex === iterationIndex);
  if (!group || !iteration || iteration.images.length > 0) return;
  const iterations = group.iterations.filter((entry) => entry !== iteration);
  const changed = iterations.length > 0 ? [{ ...group, iterations }] : [];
  replaceMaterialGroups(materialGroups.flatMap((entry) => (entry === group ? changed : entry)));
}

/** Keeps the selected iteration, whose position may change. If it is missing, selects the current image again. */
export function replaceMaterialGroups(materialGroups: readonly AgentMaterialGroup[]): void {
  const state = useAgentStore.getState();
  const imageId = getCurrentAgentImageId();
  const group = state.materialGroups[state.selectedGroupIndex];
  const iteration = group?.iterations[state.selectedIterationIndex];
  const selectedGroupIndex = materialGroups.findIndex(({ id }) => id === group?.id);
  const iterations = materialGroups[selectedGroupIndex]?.iterations ?? [];
  const selectedIterationIndex = iterations.findIndex((entry) => entry.iterationIndex === iteration?.iterationIndex);
  setGroups(materialGroups);
  if (selectedIterationIndex === -1) selectImage(imageId);
  else useAgentStore.setState({ selectedGroupIndex, selectedIterationIndex });
}

/** Selects an image again. If there is none with this id, selects the newest images that aren't icon sets. */
export function selectImage(selectedImageId: string | null): void {
  const { materialGroups } = useAgentStore.getState();
  const iterations = materialGroups
    .flatMap(({ iterations }, group) => iterations.map((entry, iteration) => ({ ...entry, group, iteration })))
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt));
  const place =
    iterations.find(({ images }) => images.some(({ aiImageId }) => aiImageId === selectedImageId)) ??
    iterations.find(({ images }) => !images.every(isIconSetImage));
  const { group: selectedGroupIndex, iteration: selectedIterationIndex } = place ?? { group: 0, iteration: 0 };
  useAgentStore.setState({ selectedGroupIndex, selectedIterationIndex, selectedImageId });
}

function selectMaterialIteration({ materialGroupId, iterationIndex }: IterationPlace): void {
  const { materialGroups, setSelectedGroupIndex, setSelectedIterationIndex, setIsPreviewCollapsed } =
    useAgentStore.getState();
  const position = materialGroups.findIndex(({ id }) => id === materialGroupId);
  const iterations = materialGroups[position]?.iterations;
  if (!iterations) return;
  setSelectedGroupIndex(position);
  setSelectedIterationIndex(
    Math.max(
      0,
      iterations.findIndex((entry) => entry.iterationIndex === iterationIndex),
    ),
  );
  setIsPreviewCollapsed(false);
}

function withIteration(
  groups: readonly AgentMaterialGroup[],
  place: IterationPlace,
  change: (iteration: AgentMaterialIteration) => AgentMaterialIteration,
): readonly AgentMaterialGroup[] {
  const { materialGroupId, iterationIndex } = place;
  const existing = groups.find(({ id }) => id === materialGroupId);
  const group = existing ?? createGroup(place);
  const iteration = group.iterations.find((entry) => entry.iterationIndex === iterationIndex) ?? createIteration(place);
  const others = group.iterations.filter((entry) => entry.iterationIndex !== iterationIndex);
  const iterations = [...others, change(iteration)].sort((a, b) => a.iterationIndex - b.iterationIndex);
  const changed = { ...group, iterations };
  return existing ? groups.map((entry) => (entry === existing ? changed : entry)) : [...groups, changed];
}

const createGroup = ({ materialGroupId, groupIndex = 0, prompt = '', model = '' }: IterationPlace) => ({
  id: materialGroupId,
  conversationId: useAgentStore.getState().currentConversationId ?? '',
  groupIndex,
  prompt,
  model,
  iterations: [],
  createdAt: new Date().toISOString(),
});

const createIteration = ({ materialGroupId, iterationIndex, editPrompt }: IterationPlace): AgentMaterialIteration => ({
  id: crypto.randomUUID(),
  groupId: materialGroupId,
  iterationIndex,
  editPrompt: editPrompt ?? null,
  createdAt: new Date().toISOString(),
  images: [],
});

/** Keeps the selection, which the store's own setter resets. */
const setGroups = (materialGroups: readonly AgentMaterialGroup[]) => useAgentStore.setState({ materialGroups });
