import { DEFAULT_RENDERER_URL, isDesktopPackaged, PACKAGED_RENDERER_URL } from '../configuration';

/** Provides the URL of the editor's page. The shell's page server serves it. */
export class DesktopRendererServer {
  resolveRendererUrl(): string {
    return (
      process.env.GLIMBRA_DESKTOP_RENDERER_URL || (isDesktopPackaged() ? PACKAGED_RENDERER_URL : DEFAULT_RENDERER_URL)
    );
  }

  close(): void {}
}
