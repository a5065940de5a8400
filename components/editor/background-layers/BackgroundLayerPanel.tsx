import { Plus } from 'lucide-react';
import { memo, useEffect, useState } from 'react';
import { Button, useReorder, useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { BackgroundLayer } from '@/lib/generator/processing-options';
import { FieldGroup } from '../style-fields/FieldGroup';
import { useFocusAfterRemoval } from '../style-fields/use-focus-after-removal';
import { LayerEditor } from './LayerEditor';
import { LayerRow } from './LayerRow';
import { createLayer, type Layers, moveLayer, updateLayer } from './layer-list';

export interface BackgroundLayerPanelProps {
  /** From the bottom up. */
  layers: Layers;
  onChange: (layers: Layers) => void;
  /** When set, the caller controls the selection. */
  selectedLayerId?: string | null;
  onSelectedLayerChange?: (id: string) => void;
}

export const BackgroundLayerPanel = memo(function BackgroundLayerPanel(props: BackgroundLayerPanelProps) {
  const { layers, onChange, selectedLayerId, onSelectedLayerChange } = props;
  const t = useLanguage().t.iconGenerator.backgroundEditor.layers;
  const [ownSelection, setOwnSelection] = useState(layers[0]?.id);
  const selectedId = selectedLayerId === undefined ? ownSelection : selectedLayerId;
  // The selected layer may have been removed elsewhere, by an undo or by opening another project.
  const selected = layers.find((layer) => layer.id === selectedId) ?? layers[0];

  const select = useStableCallback(onSelectedLayerChange ?? setOwnSelection);
  const fallback = selected?.id === selectedId ? undefined : selected?.id;
  useEffect(() => {
    if (fallback !== undefined) select(fallback);
  }, [fallback, select]);

  const update = useStableCallback((id: string, fields: Partial<BackgroundLayer>) =>
    onChange(updateLayer(layers, id, fields)),
  );
  const add = () => {
    const layer = createLayer();
    onChange([...layers, layer]);
    select(layer.id);
  };
  const remove = useStableCallback((id: string) => {
    keepFocus();
    const rest = layers.filter((layer) => layer.id !== id);
    onChange(rest);
    if (id === selected?.id && rest[0]) select(rest[0].id);
  });
  const { list, dragged, pressRow, pressKey, clickEndsDrag } = useReorder((id, to) => {
    const moved = moveLayer(layers, id, to);
    if (moved !== layers) onChange(moved);
  });
  const keepFocus = useFocusAfterRemoval(list, layers);
  const selectByClick = useStableCallback((id: string) => {
    if (!clickEndsDrag.current) select(id);
  });

  return (
    <>
      <FieldGroup
        title={t.title}
        actions={
          <Button size="sm" variant="ghost" icon={<Plus />} onClick={add}>
            {t.addLayer}
          </Button>
        }
      >
        <div ref={list} className="flex flex-col">
          {layers.map((layer, index) => (
            <LayerRow
              key={layer.id}
              layer={layer}
              index={index}
              selected={layer === selected}
              dragged={layer.id === dragged}
              removable={layers.length > 1}
              onSelect={selectByClick}
              onChange={update}
              onRemove={remove}
              onPress={pressRow}
              onKey={pressKey}
            />
          ))}
        </div>
      </FieldGroup>
      {selected && <LayerEditor layer={selected} onChange={update} />}
    </>
  );
});
