import { expect, test } from 'vitest';
import { sampleGroup, sampleImage } from '@/lib/agent/testing/sample-group';
import { useAgentStore } from '@/stores/agent';
import { ensureMaterialIteration, removeMaterialIteration, replaceMaterialGroups } from './material-groups';

const store = useAgentStore.getState;
const getShownGroup = () => store().materialGroups[store().selectedGroupIndex]?.id;

/** Adds a pending group. The returned function removes it, as after a failure. */
function order(materialGroupId: string) {
  const place = { materialGroupId, iterationIndex: 0 };
  ensureMaterialIteration(place);
  return () => removeMaterialIteration(place);
}

test('a failed job leads back to the last image, even of an icon set, or else to what is still pending', () => {
  const fail = order('failed');
  order('pending');
  fail();
  expect(getShownGroup()).toBe('pending');

  const iconSet = { version: 1, name: 'Camp', icons: ['tent'], appearance: 'monochrome' } as const;
  const generationMeta = { userDescription: '', usage: null, subUsage: null, styles: [], iconSet };
  const sheet = sampleImage('sheet', { generationMeta });
  store().setMaterialGroups([sampleGroup([sheet], { id: 'set' }), sampleGroup([sampleImage('fox')], { id: 'icon' })]);
  order('failed')();
  expect(getShownGroup()).toBe('set');
});

test('images stay selected when a group before them disappears', () => {
  const icon = sampleGroup([sampleImage('icon')], { id: 'icon' });
  const iconSet = sampleGroup([sampleImage('sheet')], { id: 'set' });
  store().setMaterialGroups([sampleGroup([], { id: 'failed' }), icon, iconSet]);
  store().setSelectedGroupIndex(1);
  replaceMaterialGroups([icon, iconSet]);
  expect(getShownGroup()).toBe('icon');
});
