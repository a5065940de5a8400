import type { IconSetSpec } from '../icon-set/icon-set-spec';

/** The longest description, in characters as counted by `length`. */
export const DESIGN_BRIEF_MAX_LENGTH = 2000;

/** The user's design choices, which the service needs to rewrite the description. */
export interface DesignBrief {
  readonly description: string;
  readonly workspace: 'app-icon' | 'iconset';
  readonly style?: string;
  /** The id of the sub-usage if there is one, else of the usage. */
  readonly usage?: string;
  readonly iconSet?: IconSetSpec;
}

export function isDesignBriefDescription(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '' && value.length <= DESIGN_BRIEF_MAX_LENGTH;
}

interface AppIconChoices {
  readonly style: string | null;
  readonly usage: string | null;
  readonly subUsage: string | null;
}

export function createAppIconBrief(description: string, { style, usage, subUsage }: AppIconChoices): DesignBrief {
  const context = subUsage || usage;
  return { description, workspace: 'app-icon', ...(style && { style }), ...(context && { usage: context }) };
}

type IconSetChoices = Pick<IconSetSpec, 'name' | 'icons' | 'appearance' | 'style'>;

export function createIconSetBrief(
  description: string,
  { name, icons, appearance, style }: IconSetChoices,
): DesignBrief {
  return {
    description,
    workspace: 'iconset',
    iconSet: { version: 1, name: name.trim() || 'Iconset', icons, appearance, ...(style && { style }) },
  };
}
