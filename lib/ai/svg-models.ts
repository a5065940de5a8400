const SVG_MODELS: ReadonlySet<string> = new Set(['recraft-v4-svg', 'recraft-v4.1-svg', 'recraft-v4.1-pro-svg']);

/** Whether the model draws vectors itself. Includes the retired model, so callers must check availability. */
export function isRecraftSvgModel(modelId: string): boolean {
  return SVG_MODELS.has(modelId);
}
