/** The model that a new generation starts with. */
export function getDefaultGenerationModelId(): string {
  return 'gpt-image-2.6-sunburst-medium';
}
