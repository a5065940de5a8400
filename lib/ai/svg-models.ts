const SVG_MODELS: ReadonlySet<string> = new Set(['recraft-v4-svg', 'recraft-v4.1-svg', 'recraft-v4.1-pro-svg']);

/** Whether the model draws vectors itself. The retired one does too: whoever needs a usable model asks for that. */
export function isRecraftSvgModel(modelId: string): boolean {
  return SVG_MODELS.has(modelId);
}
