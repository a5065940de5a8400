/** How long it took to make the icons of all presets, and how large the result is. */
export interface PackTime {
  readonly milliseconds: number;
  readonly bytes: number;
}

export interface PageTime {
  readonly milliseconds: number;
  /** The longest freeze of the page, in milliseconds. */
  readonly pause: number;
}
