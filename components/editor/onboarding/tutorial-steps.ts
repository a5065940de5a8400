export type TutorialPosition = 'top' | 'bottom' | 'left' | 'right';

export interface TutorialStep {
  readonly id: string;
  /** The `data-tutorial-id` of the part of the editor that is explained. */
  readonly targetId: string;
  /** Dictionary paths of the texts. */
  readonly titleKey: string;
  readonly descriptionKey: string;
  /** The side of the target on which the card is placed. */
  readonly position: TutorialPosition;
  /** Pixels around the target. */
  readonly highlightPadding: number;
  readonly spotlightRadius: number;
  /** Set for steps that are skipped while their target isn't visible. */
  readonly optional?: boolean;
  readonly highlight?: 'pulse';
}

const textsOf = (name: string) => ({
  titleKey: `tutorial.steps.${name}.title`,
  descriptionKey: `tutorial.steps.${name}.description`,
});

export const TUTORIAL_STEPS: readonly TutorialStep[] = [
  {
    id: 'materials',
    targetId: 'tutorial-materials-panel',
    ...textsOf('materials'),
    position: 'bottom',
    highlightPadding: 8,
    spotlightRadius: 12,
  },
  {
    id: 'preview',
    targetId: 'tutorial-preview-panel',
    ...textsOf('preview'),
    position: 'right',
    highlightPadding: 0,
    spotlightRadius: 0,
  },
  {
    id: 'style-editor',
    targetId: 'tutorial-style-editor',
    ...textsOf('styleEditor'),
    position: 'left',
    highlightPadding: 8,
    spotlightRadius: 12,
    optional: true,
  },
  {
    id: 'platforms',
    targetId: 'tutorial-platform-selector',
    ...textsOf('platforms'),
    position: 'left',
    highlightPadding: 8,
    spotlightRadius: 12,
  },
  {
    id: 'export-options',
    targetId: 'tutorial-export-options',
    ...textsOf('exportOptions'),
    position: 'top',
    highlightPadding: 8,
    spotlightRadius: 12,
    optional: true,
  },
  {
    id: 'export-button',
    targetId: 'tutorial-export-button',
    ...textsOf('exportButton'),
    position: 'top',
    highlightPadding: 12,
    spotlightRadius: 16,
    highlight: 'pulse',
  },
  {
    id: 'ai-generator',
    targetId: 'tutorial-ai-generator',
    ...textsOf('aiGenerator'),
    position: 'top',
    highlightPadding: 8,
    spotlightRadius: 12,
    optional: true,
  },
];

export function findTarget({ targetId }: TutorialStep): Element | null {
  return document.querySelector(`[data-tutorial-id="${targetId}"]`);
}

/** Optional steps are available while their target is visible. */
export function isStepAvailable(step: TutorialStep): boolean {
  if (!step.optional) return true;
  const target = findTarget(step);
  return target !== null && isVisible(target);
}

function isVisible(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  const { display, visibility, opacity } = getComputedStyle(element);
  return width !== 0 && height !== 0 && display !== 'none' && visibility !== 'hidden' && opacity !== '0';
}
