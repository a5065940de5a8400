import { TooltipProvider } from '@/components/ui';
import { Toaster } from '../layout/Toaster';
import { Buttons, Fields, Tiles } from './controls';
import { More } from './more';
import { Dialogs, Floats, Languages } from './surfaces';

export function Gallery() {
  return (
    <TooltipProvider>
      <main className="mx-auto flex max-w-340 flex-col gap-5 p-8">
        <div className="flex flex-wrap gap-5">
          <Buttons />
          <Fields />
        </div>
        <Tiles />
        <Floats />
        <Dialogs />
        <Languages />
        <More />
      </main>
      <Toaster />
    </TooltipProvider>
  );
}
