import type { DesktopEditorSnapshot, ExportSelection } from '@/desktop/shared/editor-records';
import { isSameData } from '../utils/data-key';
import { mergeChanges, mergeWhole } from '../utils/merge-changes';
import { normalizeProcessingOptions } from './processing-options';

/**
 * One icon that a person and an agent change at the same time, joined from what both knew last and what each has now.
 * The editor and the host both do it, and come to the same. Of two values for one thing the agent's counts: what is told
 * of the person waits a moment before it is sent, so it is the older one.
 */
export function mergeEditorSnapshots(
  base: DesktopEditorSnapshot,
  person: DesktopEditorSnapshot,
  agent: DesktopEditorSnapshot,
): DesktopEditorSnapshot {
  if (isSameData(base, person)) return agent;
  if (isSameData(base, agent)) return person;
  const merge = <T>(pick: (snapshot: DesktopEditorSnapshot) => T) =>
    mergeChanges(pick(base), pick(person), pick(agent));
  return {
    processingOptions: normalizeProcessingOptions(merge(({ processingOptions }) => processingOptions)),
    selectedPresets: merge(({ selectedPresets }) => selectedPresets),
    selectedSizes: mergeByPreset(base.selectedSizes, person.selectedSizes, agent.selectedSizes, mergeChosenSizes),
    customSizes: mergeByPreset(base.customSizes, person.customSizes, agent.customSizes, mergeChanges),
    ...mergeWhole(pickImage(base), pickImage(person), pickImage(agent)),
  };
}

const pickImage = ({ currentSourceImageUrl, currentSourceImageId, currentAiImageId }: DesktopEditorSnapshot) => ({
  currentSourceImageUrl,
  currentSourceImageId,
  currentAiImageId,
});

type Lists<Item> = Readonly<Record<string, readonly Item[]>>;

/** A preset without a list has an empty one. */
function mergeByPreset<Item>(
  base: Lists<Item>,
  person: Lists<Item>,
  agent: Lists<Item>,
  merge: (base: readonly Item[], person: readonly Item[], agent: readonly Item[]) => readonly Item[],
): Lists<Item> {
  const presets = new Set([...Object.keys(agent), ...Object.keys(person)]);
  const read = (lists: Lists<Item>, preset: string) => (Object.hasOwn(lists, preset) ? lists[preset] : undefined) ?? [];
  const merged = [...presets].map((preset) => [
    preset,
    merge(read(base, preset), read(person, preset), read(agent, preset)),
  ]);
  return Object.fromEntries(merged);
}

type Names = ExportSelection['selectedSizes'][string];

/** No name means all sizes: nothing that could be joined with a choice, and nothing that two choices may add up to. */
function mergeChosenSizes(base: Names, person: Names, agent: Names): Names {
  const isChoice = [base, person, agent].every((names) => names.length > 0);
  const merged = isChoice ? mergeChanges(base, person, agent) : [];
  return merged.length > 0 ? merged : mergeWhole(base, person, agent);
}
