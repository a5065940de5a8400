/** The result for the same list of images in the page and in `sharp`. */
export interface PackTime {
  readonly milliseconds: number;
  readonly bytes: number;
}

export interface PageTime {
  readonly milliseconds: number;
  /** The longest freeze of the page, in milliseconds. */
  readonly pause: number;
}
