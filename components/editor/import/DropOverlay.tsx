import { Upload } from 'lucide-react';
import { useLanguage } from '@/i18n';

export function DropOverlay() {
  const { dragAndDrop } = useLanguage().t.iconGenerator.uploadZone;
  return (
    <div className="pointer-events-none fixed inset-0 z-(--z-drop) flex animate-fade-in bg-canvas/90 p-4">
      <div className="flex flex-1 flex-col items-center justify-center gap-3 rounded-dialog border-2 border-primary border-dashed font-semibold text-fg text-title">
        <Upload className="size-8 text-primary" />
        {dragAndDrop}
      </div>
    </div>
  );
}
