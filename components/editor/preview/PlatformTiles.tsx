import { Ellipsis } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { PlatformPreset } from '@/lib/generator/presets';
import { getPlatformDisplayName } from '@/lib/generator/presets/platform-names';
import { planTiles } from './platform-tiles';
import { RenderedIcon } from './RenderedIcon';
import { getTileKey, type Renders } from './use-renders';

interface PlatformTilesProps {
  readonly presets: readonly PlatformPreset[];
  readonly renders: Renders | null;
  readonly background: string;
  readonly zoom: number;
}

/** The icon as each selected platform gets it, at its real sizes where there is room. */
export function PlatformTiles({ presets, renders, background, zoom }: PlatformTilesProps) {
  const names = useLanguage().t.iconGenerator.platformSelector;
  return (
    <div className="flex w-full flex-col gap-3" style={{ zoom: zoom / 100 }}>
      {presets.map((preset) => (
        <section key={preset.name} className="rounded-card bg-panel p-4">
          <h3 className="font-semibold text-body text-fg">{getPlatformDisplayName(preset.name, names)}</h3>
          <p className="text-fg-muted text-ui">{preset.description}</p>
          <div className="mt-4 flex flex-wrap items-end gap-4">
            {planTiles(preset).map(({ size, side, isPixelated }) => (
              <figure key={size.name} className="flex flex-col items-center gap-1.5">
                <div
                  className="forced-color-adjust-none relative overflow-hidden"
                  style={{ width: side, height: side, background }}
                >
                  <RenderedIcon
                    url={renders?.get(getTileKey(preset.name, size.name))}
                    side={side}
                    isPixelated={isPixelated}
                  />
                </div>
                <figcaption className="text-center text-meta">
                  <Ellipsis keepEnd className="max-w-25 text-fg-muted">
                    {size.name}
                  </Ellipsis>
                  <span className="text-fg-faint tabular-nums">
                    {size.width}×{size.height}
                  </span>
                </figcaption>
              </figure>
            ))}
          </div>
        </section>
      ))}
    </div>
  );
}
