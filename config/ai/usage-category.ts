export interface UsageSubCategory {
  /** Starts with the id of its usage, which makes it unique. */
  readonly id: string;
  readonly label: string;
  /**
   * Replaces the usage's own `promptSuffix` for the image model: topic, mood and composition. Colour, light and
   * material are left to the style, which this text might otherwise contradict.
   */
  readonly promptSuffix: string;
}

/** What an icon is for. */
export interface UsageCategory {
  readonly id: string;
  readonly label: string;
  /** Describes the usage as a whole to the image model. */
  readonly promptSuffix: string;
  readonly subCategories: readonly UsageSubCategory[];
}
