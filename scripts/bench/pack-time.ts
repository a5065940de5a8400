/** What the page and `sharp` report for the same list of images. */
export interface PackTime {
  readonly milliseconds: number;
  readonly bytes: number;
}
