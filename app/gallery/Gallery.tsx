import { Buttons, Fields, Tiles } from './controls';
import { More } from './more';
import { Dialogs, Floats, Languages } from './surfaces';

export function Gallery() {
  return (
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
  );
}
