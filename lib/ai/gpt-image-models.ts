/** Models that are offered once for each quality level, and once without one: then the model chooses the quality. */
export const GPT_IMAGE_MODELS = [
  { id: 'gpt-image-2.6-flare', name: 'GPT Image 2.6 Flare', strength: 'Fast everyday' },
  { id: 'gpt-image-2.6-sunburst', name: 'GPT Image 2.6 Sunburst', strength: 'High-fidelity' },
] as const;

export const GPT_IMAGE_LEVELS = [
  { id: 'low', label: 'Low', costMultiplier: 1.25 },
  { id: 'medium', label: 'Medium', costMultiplier: 2.25 },
  { id: 'high', label: 'High', costMultiplier: 3.2 },
  { id: 'xhigh', label: 'XHigh', costMultiplier: 6.25 },
  { id: 'max', label: 'Max', costMultiplier: 12.5 },
] as const;
