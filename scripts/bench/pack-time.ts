/** What the page and `sharp` report for the same list of images. */
export interface PackTime {
  readonly milliseconds: number;
  readonly bytes: number;
}

export interface PageTime {
  readonly milliseconds: number;
  /** How long the page stood still at most. */
  readonly pause: number;
}
