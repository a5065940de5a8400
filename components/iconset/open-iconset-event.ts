/** Asks the editor to show the icon-set workspace, with the set of a material when one is named. */
export const OPEN_ICONSET_EVENT = 'glimbra:open-iconset';

declare global {
  interface WindowEventMap {
    [OPEN_ICONSET_EVENT]: CustomEvent<{ readonly materialId: string }>;
  }
}
