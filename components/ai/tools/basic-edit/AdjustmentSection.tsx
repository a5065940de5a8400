import { useStore } from 'zustand';
import { NumberField, Section, SliderRow } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { ImageEdit } from './image-edit';

const FIELDS = ['brightness', 'contrast', 'saturation'] as const;
const LIMITS = { min: 0, max: 200 } as const;

export function AdjustmentSection({ edit }: { readonly edit: ImageEdit }) {
  const t = useLanguage().t.basicEdit;
  const adjustments = useStore(edit.store, (state) => state.adjustments);
  const isDisabled = useStore(edit.store, ({ isLoading, image, mode }) => isLoading || !image || mode !== null);
  const commit = () => edit.commitAdjustments();
  return (
    <Section title={t.adjustments}>
      {FIELDS.map((field) => {
        const change = (value: number) => edit.adjust({ [field]: value });
        const value = adjustments[field];
        return (
          <SliderRow
            key={field}
            label={t[field]}
            {...LIMITS}
            neutral={100}
            value={value}
            disabled={isDisabled}
            onChange={change}
            onCommit={commit}
          >
            <NumberField
              label={t[field]}
              unit="%"
              {...LIMITS}
              notANumber="ignore"
              value={value}
              disabled={isDisabled}
              onValueChange={change}
              onBlur={commit}
            />
          </SliderRow>
        );
      })}
    </Section>
  );
}
