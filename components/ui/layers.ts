/**
 * Stacking levels for the `zIndex` of menus, selects and popovers: the same numbers as the `--z-` tokens.
 * Style classes name the token instead: `z-(--z-over-dialog)`.
 */
export const layers = {
  menu: 1000,
  contextMenu: 2000,
  overDialog: 10001,
  menuOverDialog: 10002,
} as const;
