import { DEFAULT_RENDERER_URL, isDesktopPackaged, PACKAGED_RENDERER_URL } from '../configuration';

/** Knows where the editor's page is. Serving it is the business of the shell's page server. */
export class DesktopRendererServer {
  resolveRendererUrl(): string {
    return (
      process.env.GLIMBRA_DESKTOP_RENDERER_URL || (isDesktopPackaged() ? PACKAGED_RENDERER_URL : DEFAULT_RENDERER_URL)
    );
  }

  close(): void {}
}
