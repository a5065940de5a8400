/*
 * Shows the eraser's settings and writes each change straight to the edit, where it is merged into
 * the other settings. The controls hold no values of their own: a change goes to the store and
 * comes back as a new render. The chosen tool decides what appears below it, tolerance and
 * anti-aliasing for the wand or feathering for rectangle and lasso. Values of the hidden controls
 * stay in the store and are there again after switching back.
 */
import { LassoSelect, SquareDashed, WandSparkles } from 'lucide-react';
import { useId } from 'react';
import { useStore } from 'zustand';
import { Row, Segments, SliderRow, Switch } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { ImageEdit } from './image-edit';

/** Narrow labels leave room for the three tools. */
const narrow = 'w-17';

export function EraserOptions({ edit }: { readonly edit: ImageEdit }) {
  const t = useLanguage().t.basicEdit;
  // Adjusting or cropping leaves this object as it is, so neither renders the options again;
  // `setEraser` replaces it.
  const { tool, tolerance, antiAlias, featherRadius } = useStore(edit.store, (state) => state.eraser);
  // Ties the row's label to the switch, with an id that is unique on the page.
  const antiAliasId = useId();
  return (
    <div className="px-3 pb-2">
      <Row label={t.eraserMode} labelClassName={narrow}>
        <Segments
          label={t.eraserMode}
          className="flex-1 [&_button]:px-1.5"
          value={tool}
          onValueChange={(next) => edit.setEraser({ tool: next })}
          options={[
            { value: 'wand', label: t.modeWand, icon: <WandSparkles /> },
            { value: 'rectangle', label: t.modeRectangle, icon: <SquareDashed /> },
            { value: 'lasso', label: t.modeLasso, icon: <LassoSelect /> },
          ]}
        />
      </Row>
      {tool === 'wand' ? (
        <>
          <Row label={t.magicEraserTolerance} labelClassName={narrow}>
            <Segments
              label={t.magicEraserTolerance}
              className="flex-1"
              value={tolerance}
              onValueChange={(next) => edit.setEraser({ tolerance: next })}
              options={[
                { value: 'low', label: t.toleranceLow },
                { value: 'medium', label: t.toleranceMedium },
                { value: 'high', label: t.toleranceHigh },
              ]}
            />
          </Row>
          <Row label={t.antiAlias} htmlFor={antiAliasId} labelClassName="w-auto flex-1">
            <Switch
              id={antiAliasId}
              checked={antiAlias}
              onCheckedChange={(next) => edit.setEraser({ antiAlias: next })}
            />
          </Row>
        </>
      ) : (
        <SliderRow
          label={t.feather}
          max={10}
          unit="px"
          value={featherRadius}
          onChange={(next) => edit.setEraser({ featherRadius: next })}
        />
      )}
    </div>
  );
}
