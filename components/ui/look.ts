// Style classes that several primitives share.

/** Text fields and number fields. */
export const fieldLook =
  'border border-transparent bg-control text-fg transition-colors placeholder:text-fg-faint hover:bg-control-hover focus-within:border-primary focus-within:bg-canvas focus-within:hover:bg-canvas has-[>input:disabled]:pointer-events-none has-[>input:disabled]:opacity-50 data-invalid:border-destructive';

/** Selected images. Focus makes the outline thicker, not wider: scrolling areas leave it only 4 px of room. */
export const selectedImageLook =
  'outline-2 outline-primary outline-offset-2 focus-visible:outline-4 focus-visible:outline-offset-0';

/** Menus, submenus and select lists. */
export const menuPanel =
  'floating min-w-32 overflow-y-auto overflow-x-hidden rounded-card bg-float/95 p-1 text-fg shadow-menu outline-none backdrop-blur-sm';

export const menuRow =
  'relative flex min-h-control cursor-default select-none items-center gap-2.5 whitespace-nowrap rounded-chip px-2 text-fg text-ui outline-none data-disabled:pointer-events-none data-highlighted:bg-control-hover data-[state=open]:bg-control-hover data-disabled:opacity-50 [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-fg-muted';

/** Popovers and hover cards. */
export const floatPanel =
  'floating rounded-float bg-float/95 p-3 text-fg text-ui shadow-menu outline-none backdrop-blur-sm';

export const dialogLook = {
  overlay:
    'fixed inset-0 z-(--z-scrim) bg-scrim backdrop-blur-md data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in',
  panel:
    'fixed top-1/2 left-1/2 z-(--z-dialog) grid max-h-[calc(100dvh-32px)] w-full max-w-lg -translate-x-1/2 -translate-y-1/2 gap-6 overflow-y-auto rounded-dialog bg-float/95 p-4 text-body shadow-dialog outline-none backdrop-blur-2xl data-[state=closed]:animate-dialog-out data-[state=open]:animate-dialog-in sm:p-6',
};
