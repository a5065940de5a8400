import { WandSparkles } from 'lucide-react';
import type { ImageToolMenuItemsProps } from '@/components/materials';
import { ContextMenuItem, ContextMenuSub, ContextMenuSubContent, ContextMenuSubTrigger } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { useImageTools } from './use-image-tools';

export function ImageToolMenuItems({ image, zIndex }: ImageToolMenuItemsProps) {
  const { contextMenu } = useLanguage().t.aiEdit;
  const { edit, ai } = useImageTools();
  return (
    <>
      <ContextMenuItem icon={<edit.icon />} onSelect={() => edit.open(image)}>
        {image ? edit.label : edit.shortLabel}
      </ContextMenuItem>

      <ContextMenuSub>
        <ContextMenuSubTrigger icon={<WandSparkles />}>{contextMenu.aiEditMenu}</ContextMenuSubTrigger>
        <ContextMenuSubContent zIndex={zIndex}>
          {ai.map(({ id, icon: Icon, label, open }) => (
            <ContextMenuItem key={id} icon={<Icon />} onSelect={() => open(image)}>
              {label}
            </ContextMenuItem>
          ))}
        </ContextMenuSubContent>
      </ContextMenuSub>
    </>
  );
}
