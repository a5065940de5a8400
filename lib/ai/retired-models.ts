/** Models that are no longer offered, with their successors. */
export const RETIRED_MODEL_REPLACEMENTS: ReadonlyMap<string, string> = new Map([
  ...['flare', 'sunburst'].flatMap((model) =>
    ['', '-low', '-medium', '-high', '-xhigh', '-max'].map(
      (level) => [`gpt-image-2.5-${model}${level}`, `gpt-image-2.6-${model}${level}`] as const,
    ),
  ),
  ['seeddream-4', 'seeddream-5-lite'],
  ['seeddream-4.5', 'seeddream-5-lite'],
  ['nanobanana', 'nanobanana-2.1'],
  ['nanobanana-2', 'nanobanana-2.1'],
  ['flux-2-dev', 'flux-3-image'],
  ['flux-2-pro', 'flux-3-image'],
  ['flux-2-flex', 'flux-3-image'],
  ['grok-imagine-image', 'grok-imagine-image-2'],
  ['qwen-image-2', 'qwen-image-3'],
  ['qwen-image-2-pro', 'qwen-image-3-pro'],
  ['recraft-v4-svg', 'recraft-v4.1-svg'],
  ['gpt-image-1.5', 'gpt-image-2.6-sunburst-medium'],
  ['gpt-image-1.5-high', 'gpt-image-2.6-sunburst-high'],
  ['gpt-image-2-low', 'gpt-image-2.6-sunburst-low'],
  ['gpt-image-2', 'gpt-image-2.6-sunburst-medium'],
  ['gpt-image-2-high', 'gpt-image-2.6-sunburst-high'],
  ['google-upscaler', 'real-esrgan'],
]);

/** Whether a model may be offered. Unknown ids count as current, because the service may have newer models. */
export function isCurrentModelId(modelId: string): boolean {
  return !RETIRED_MODEL_REPLACEMENTS.has(modelId);
}

const RENAMED_MODEL = /^gpt-image-2\.5-(?=(?:flare|sunburst)(?:-(?:low|medium|high|xhigh|max))?$)/;

/**
 * Replaces the stored id of a renamed model with its new one. Other retired models aren't replaced: the user has to
 * choose again, because the successor is a different model at a different price.
 */
export function upgradeLegacyModelId<Value>(value: Value): Value | string {
  return typeof value === 'string' ? value.replace(RENAMED_MODEL, 'gpt-image-2.6-') : value;
}
