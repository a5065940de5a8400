import { ArrowRight } from 'lucide-react';
import { type AreaSize, Notice, Section, Segments } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { formatScaleFactor, getTargetSize } from './scale-factors';

interface ScaleFactorProps {
  readonly allowed: readonly string[];
  readonly value: string | null;
  readonly size: AreaSize | null;
  readonly disabled: boolean;
  readonly onChange: (factor: string) => void;
}

export function ScaleFactor({ allowed, value, size, disabled, onChange }: ScaleFactorProps) {
  const t = useLanguage().t.upscale;
  const target = getTargetSize(size, value);
  return (
    <Section title={t.scaleFactor}>
      {allowed.length === 0 ? (
        <Notice variant="info">{t.errors.maxResolutionReached}</Notice>
      ) : (
        <Segments
          label={t.scaleFactor}
          options={allowed.map((factor) => ({ value: factor, label: formatScaleFactor(factor) }))}
          value={value ?? ''}
          disabled={disabled}
          onValueChange={onChange}
        />
      )}
      {size && target && (
        <p className="mt-2.5 flex items-center justify-center gap-2 text-fg-muted text-ui tabular-nums">
          {formatSize(size)}
          <ArrowRight className="size-3.5" />
          <span className="text-fg">{formatSize(target)}</span>
        </p>
      )}
    </Section>
  );
}

const formatSize = ({ width, height }: AreaSize) => `${width} × ${height}`;
