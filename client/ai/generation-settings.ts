// The user's preferred model and number of images, stored in the account or, for guests, on this device.
import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord } from '@/lib/utils/records';
import { readUserEntry, writeUserEntry } from '@/stores/user-entries';
import { captureAccount } from '../account/account-scope';

export interface GenerationSettings {
  readonly preferredModel?: string;
  readonly batchSize?: number;
}

const SETTINGS_PATH = '/api/ai/settings';
const GUEST_KEY = 'ai_advanced_config';

export async function loadGenerationSettings(isSignedIn: boolean): Promise<GenerationSettings> {
  return parseSettings(isSignedIn ? await requestSettings() : readStored(GUEST_KEY));
}

/** Saves the given settings and leaves the others unchanged. Never rejects. */
export async function saveGenerationSettings(isSignedIn: boolean, change: GenerationSettings): Promise<void> {
  try {
    if (!isSignedIn) {
      localStorage.setItem(GUEST_KEY, JSON.stringify({ ...readStoredOrEmpty(GUEST_KEY), ...change }));
      return;
    }
    const { expectedNamespace } = captureAccount();
    const response = await fetchJsonWithChecksum(SETTINGS_PATH, { method: 'PUT', body: change, expectedNamespace });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
  } catch (error) {
    console.error('Failed to save AI settings', error);
  }
}

/** Maps the id of each series to the model last chosen from it. */
export type VariantPreferences = Readonly<Record<string, string>>;

const VARIANTS = {
  generation: { key: 'ai_series_variant_preferences', name: 'series variant preferences' },
  upscale: { key: 'upscale_series_variant_preferences', name: 'upscale series variant preferences' },
};

export function loadVariantPreferences(kind: keyof typeof VARIANTS = 'generation'): VariantPreferences {
  try {
    const entries = Object.entries(parseStored(readUserEntry(VARIANTS[kind].key)));
    return Object.fromEntries(entries.flatMap(([id, model]) => (typeof model === 'string' ? [[id, model]] : [])));
  } catch (error) {
    console.error(`Failed to load ${VARIANTS[kind].name}`, error);
    return {};
  }
}

export function saveVariantPreferences(
  preferences: VariantPreferences,
  kind: keyof typeof VARIANTS = 'generation',
): void {
  try {
    writeUserEntry(VARIANTS[kind].key, JSON.stringify(preferences));
  } catch (error) {
    console.error(`Failed to save ${VARIANTS[kind].name}`, error);
  }
}

/** Whether the model also gets the earlier prompts of an edited image. */
export async function loadReferencePromptSetting(): Promise<boolean> {
  const settings = await requestSettings();
  return !isRecord(settings) || settings.aiEditHistoryPromptReference !== false;
}

async function requestSettings(): Promise<unknown> {
  const response = await universalFetch(SETTINGS_PATH, { expectedNamespace: captureAccount().expectedNamespace });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.json();
}

function parseSettings(value: unknown): GenerationSettings {
  const { preferredModel, batchSize } = isRecord(value) ? value : {};
  return {
    ...(typeof preferredModel === 'string' && preferredModel && { preferredModel }),
    ...(typeof batchSize === 'number' && batchSize >= 1 && { batchSize: Math.floor(batchSize) }),
  };
}

const readStored = (key: string) => parseStored(localStorage.getItem(key));

function parseStored(text: string | null): Readonly<Record<string, unknown>> {
  const stored: unknown = JSON.parse(text ?? '{}');
  return isRecord(stored) ? stored : {};
}

/** Ignores damaged settings, which mustn't prevent new ones from being stored. */
function readStoredOrEmpty(key: string): Readonly<Record<string, unknown>> {
  try {
    return readStored(key);
  } catch {
    return {};
  }
}
