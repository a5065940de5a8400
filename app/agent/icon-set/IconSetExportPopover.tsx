import { ChevronUp } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button, Popover, PopoverContent, PopoverTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { ICONSET_TEXTS } from '@/i18n/icon-set';
import { cn } from '@/lib/utils/cn';

export interface IconSetExportPopoverProps {
  /** The preview area, which the popover doesn't leave. */
  readonly boundary: HTMLElement | null;
  readonly children: ReactNode;
}

/** Hides the export options until the user opens them. */
export function IconSetExportPopover({ boundary, children }: IconSetExportPopoverProps) {
  const t = ICONSET_TEXTS[useLanguage().language];
  const [isOpen, setIsOpen] = useState(false);
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="primary"
          size="lg"
          className="absolute right-4 bottom-4 z-1 h-action px-4 shadow-menu"
          aria-label={isOpen ? t.hideExport : t.showExport}
        >
          {t.exportPanel}
          <ChevronUp className={cn('transition-transform', isOpen && 'rotate-180')} />
        </Button>
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="end"
        sideOffset={8}
        collisionBoundary={boundary}
        collisionPadding={16}
        aria-label={t.exportPanel}
        data-testid="agent-iconset-export"
        className="max-h-(--radix-popover-content-available-height) w-85 max-w-(--radix-popover-content-available-width) overflow-y-auto"
      >
        {children}
      </PopoverContent>
    </Popover>
  );
}
