/** Stacking levels for `zIndex`, equal to the `--z-` tokens. Style classes use those instead: `z-(--z-over-dialog)`. */
export const layers = {
  menu: 1000,
  contextMenu: 2000,
  overDialog: 10001,
  menuOverDialog: 10002,
} as const;
