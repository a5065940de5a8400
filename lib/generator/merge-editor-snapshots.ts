import type { DesktopEditorSnapshot, ExportSelection } from '@/desktop/shared/editor-records';
import { isSameData } from '../utils/data-key';
import { mergeChanges, mergeWhole } from '../utils/merge-changes';
import { normalizeProcessingOptions } from './processing-options';

/**
 * Merges the changes that the user and an agent made to one icon at the same time. `base` is the last state that both
 * knew. The editor and the host both call this and get the same result. If both changed the same value, the agent's
 * wins: the user's changes are sent with a delay, so theirs is the older one.
 */
export function mergeEditorSnapshots(
  base: DesktopEditorSnapshot,
  user: DesktopEditorSnapshot,
  agent: DesktopEditorSnapshot,
): DesktopEditorSnapshot {
  if (isSameData(base, user)) return agent;
  if (isSameData(base, agent)) return user;
  const merge = <T>(pick: (snapshot: DesktopEditorSnapshot) => T) => mergeChanges(pick(base), pick(user), pick(agent));
  return {
    processingOptions: normalizeProcessingOptions(merge(({ processingOptions }) => processingOptions)),
    selectedPresets: merge(({ selectedPresets }) => selectedPresets),
    selectedSizes: mergeByPreset(base.selectedSizes, user.selectedSizes, agent.selectedSizes, mergeChosenSizes),
    customSizes: mergeByPreset(base.customSizes, user.customSizes, agent.customSizes, mergeChanges),
    ...mergeWhole(pickImage(base), pickImage(user), pickImage(agent)),
  };
}

const pickImage = ({ currentSourceImageUrl, currentSourceImageId, currentAiImageId }: DesktopEditorSnapshot) => ({
  currentSourceImageUrl,
  currentSourceImageId,
  currentAiImageId,
});

type Lists<Item> = Readonly<Record<string, readonly Item[]>>;

/** Missing lists count as empty. */
function mergeByPreset<Item>(
  base: Lists<Item>,
  user: Lists<Item>,
  agent: Lists<Item>,
  merge: (base: readonly Item[], user: readonly Item[], agent: readonly Item[]) => readonly Item[],
): Lists<Item> {
  const presets = new Set([...Object.keys(agent), ...Object.keys(user)]);
  const read = (lists: Lists<Item>, preset: string) => (Object.hasOwn(lists, preset) ? lists[preset] : undefined) ?? [];
  const merged = [...presets].map((preset) => [
    preset,
    merge(read(base, preset), read(user, preset), read(agent, preset)),
  ]);
  return Object.fromEntries(merged);
}

type Names = ExportSelection['selectedSizes'][string];

/** An empty list selects all sizes, so it can't be merged with a selection, nor result from merging two. */
function mergeChosenSizes(base: Names, user: Names, agent: Names): Names {
  const isChoice = [base, user, agent].every((names) => names.length > 0);
  const merged = isChoice ? mergeChanges(base, user, agent) : [];
  return merged.length > 0 ? merged : mergeWhole(base, user, agent);
}
