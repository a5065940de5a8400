// Common edits, worded for the models. Their labels are in the dictionary.

export const AI_EDIT_QUICK_PROMPTS = [
  {
    id: 'extract-core',
    labelKey: 'extractCore',
    prompt:
      'Extract and isolate the core icon element from this image. Remove any background, text, or decorative elements. Keep only the main symbol or graphic with clean edges.',
  },
  {
    id: 'remove-text',
    labelKey: 'removeText',
    prompt:
      'Remove all text and typography from this image while preserving the visual design. Fill in the areas where text was removed to match the surrounding style.',
  },
  {
    id: 'simplify',
    labelKey: 'simplify',
    prompt:
      'Simplify this icon by reducing details and complexity. Create a cleaner, more minimal version while keeping the core concept recognizable.',
  },
  {
    id: 'enhance-colors',
    labelKey: 'enhanceColors',
    prompt:
      'Enhance the colors of this icon. Make them more vibrant and appealing while maintaining visual harmony. Improve contrast and saturation.',
  },
] as const;
