import { useState } from 'react';
import { IconButton, Popover, PopoverContent, PopoverTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import type { PreviewBackground } from '@/stores/ui';
import { PREVIEW_BACKDROPS, type PreviewBackdrop } from './preview-backgrounds';

interface BackgroundChooserProps {
  readonly backdrop: PreviewBackdrop;
  readonly onChange?: (background: PreviewBackground) => void;
}

/** Stays open after a choice, so that the user can compare backgrounds. */
export function BackgroundChooser({ backdrop, onChange }: BackgroundChooserProps) {
  const names = useLanguage().t.iconGenerator.preview.backgrounds;
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <IconButton
          label={names.switchBackground}
          tooltip={!isOpen && names.switchBackground}
          icon={<Swatch backdrop={backdrop} />}
        />
      </PopoverTrigger>
      <PopoverContent align="start" className="flex gap-1 p-1.5">
        {PREVIEW_BACKDROPS.map((option) => (
          <IconButton
            key={option.value}
            label={names[option.key]}
            aria-pressed={option === backdrop}
            icon={<Swatch backdrop={option} />}
            onClick={() => onChange?.(option.value)}
            className={cn(option === backdrop && 'bg-control-press')}
          />
        ))}
      </PopoverContent>
    </Popover>
  );
}

function Swatch({ backdrop }: { readonly backdrop: PreviewBackdrop }) {
  return (
    <span
      className="forced-color-adjust-none size-4.5 rounded-full outline outline-line-strong -outline-offset-1"
      style={{ background: backdrop.swatch }}
    />
  );
}
