import { AppWindow, Image } from 'lucide-react';
import { type RefObject, useEffect, useRef } from 'react';
import { Badge, Card, Icon, PanelHeader } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { getPlatform, type PlatformPreset } from '@/lib/generator/presets';
import { getPlatformDisplayName, PLATFORM_ICON_NAMES } from '@/lib/generator/presets/platform-names';
import { getScrollArea } from '../scroll-area';
import { findNewPreset, isInView } from './reveal-preset';

export interface PlatformSelectorProps {
  readonly presets: readonly PlatformPreset[];
  /** Names of presets in the order in which they were chosen. */
  readonly selectedPresets: readonly string[];
  readonly onTogglePreset: (name: string) => void;
}

/** The platforms to export for. Scrolls with its container. */
export function PlatformSelector({ presets, selectedPresets, onTogglePreset }: PlatformSelectorProps) {
  const texts = useLanguage().t.iconGenerator.platformSelector;
  const grid = useRef<HTMLDivElement>(null);
  useRevealNewPreset(grid, selectedPresets);

  return (
    <>
      <div className="sticky top-0 z-10">
        <PanelHeader
          icon={<AppWindow />}
          title={texts.title}
          badge={selectedPresets.length > 0 && <Badge variant="accent">{selectedPresets.length}</Badge>}
          className="bg-panel"
        />
        <div className="appear-when-scrolled pointer-events-none h-2 bg-linear-to-b from-panel to-transparent" />
      </div>
      <div ref={grid} className="-mt-2 grid grid-cols-2 gap-1.5 px-4 pb-4">
        {presets.map((preset) => (
          <Card
            key={preset.name}
            data-preset={preset.name}
            media={<PlatformIcon name={preset.name} />}
            title={getPlatformDisplayName(preset.name, texts)}
            detail={<span className="font-mono">{describeSizes(preset)}</span>}
            selected={selectedPresets.includes(preset.name)}
            onSelect={() => onTogglePreset(preset.name)}
            checkMark
            className="-outline-offset-2 scroll-mt-14"
          />
        ))}
      </div>
    </>
  );
}

function PlatformIcon({ name }: { name: string }) {
  const icon = PLATFORM_ICON_NAMES[name];
  const look = 'size-5 shrink-0 text-fg-muted';
  return icon ? <Icon icon={icon} className={look} aria-hidden="true" /> : <Image className={look} />;
}

function describeSizes({ name, sizes }: PlatformPreset): string {
  return getPlatform(name)?.contents ?? `${sizes.filter((size) => !size.bundleOnly).length} sizes`;
}

/** Scrolls to the card of a newly selected preset, such as one from a restored edit, if it is out of view. */
function useRevealNewPreset(grid: RefObject<HTMLElement | null>, selectedPresets: readonly string[]): void {
  const previous = useRef<readonly string[]>([]);
  useEffect(() => {
    return () => {
      previous.current = [];
    };
  }, []);
  useEffect(() => {
    const added = findNewPreset(previous.current, selectedPresets);
    previous.current = selectedPresets;
    if (added === undefined) return;
    const timer = setTimeout(() => {
      const card = grid.current?.querySelector(`[data-preset="${CSS.escape(added)}"]`);
      if (!card || isInView(card.getBoundingClientRect(), getScrollArea(card))) return;
      card.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    }, 200);
    return () => clearTimeout(timer);
  }, [grid, selectedPresets]);
}
