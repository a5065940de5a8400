export interface UsageSubCategory {
  /** Begins with its usage, so that it is unique among all. */
  readonly id: string;
  readonly label: string;
  /**
   * What the image model is told in place of the usage's own words: topic, mood and composition. Color, light and
   * material are the style's, or the two would contradict each other.
   */
  readonly promptSuffix: string;
}

/** What an icon is for. */
export interface UsageCategory {
  readonly id: string;
  readonly label: string;
  /** What the image model is told of the usage as a whole. */
  readonly promptSuffix: string;
  readonly subCategories: readonly UsageSubCategory[];
}
