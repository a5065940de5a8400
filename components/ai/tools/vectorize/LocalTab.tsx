import { Download } from 'lucide-react';
import { useState } from 'react';
import { Button, Readout, Section, SliderRow } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { EditTools } from '../EditFrame';
import { TRACE_SLIDERS, type TraceSettings, type TraceSlider } from './trace-settings';
import type { LocalTrace } from './use-local-trace';
import type { SvgExport } from './use-svg-export';
import { VectorStage } from './VectorStage';

interface LocalTabProps {
  readonly trace: LocalTrace;
  readonly settings: TraceSettings;
  readonly onChange: (settings: TraceSettings) => void;
  readonly fileName: string;
  readonly svgExport: SvgExport;
}

export function LocalTab({ trace, settings, onChange, fileName, svgExport }: LocalTabProps) {
  const t = useLanguage().t.vectorize;
  const { svg, isTracing, hasFailed } = trace;
  const { isExporting, exportSvg } = svgExport;
  const isStarting = !svg && !hasFailed;
  return (
    <>
      <VectorStage
        svg={svg}
        alt={t.title}
        busyText={isTracing || isStarting ? t.processing : null}
        error={hasFailed ? t.errors.processingFailed : null}
        failureText={t.errors.processingFailed}
      />
      <EditTools
        footer={
          <Button
            variant="primary"
            size="action"
            icon={<Download />}
            busy={isExporting}
            disabled={!svg || isTracing}
            onClick={() => svg && exportSvg(() => svg, fileName)}
          >
            {isExporting ? t.exporting : t.export}
          </Button>
        }
      >
        {Object.entries(TRACE_SLIDERS).map(([section, sliders]) => (
          <Section key={section} title={t.sections[section as keyof typeof TRACE_SLIDERS]}>
            {sliders.map((slider) => (
              <TraceSliderRow
                key={slider.name}
                slider={slider}
                value={settings[slider.name]}
                disabled={isTracing}
                onChange={(value) => onChange({ ...settings, [slider.name]: value })}
              />
            ))}
          </Section>
        ))}
      </EditTools>
    </>
  );
}

interface TraceSliderRowProps {
  readonly slider: TraceSlider;
  readonly value: number;
  readonly disabled: boolean;
  readonly onChange: (value: number) => void;
}

function TraceSliderRow({ slider, value, disabled, onChange }: TraceSliderRowProps) {
  const t = useLanguage().t.vectorize.params;
  const { name, unit, ...limits } = slider;
  // The slider in use stays enabled because disabling it would end the drag and take away the keyboard focus.
  const [isFocused, setIsFocused] = useState(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the slider's focus
    <div title={t[`${name}Desc`]} onFocus={() => setIsFocused(true)} onBlur={() => setIsFocused(false)}>
      <SliderRow
        label={t[name]}
        labelClassName="w-30"
        {...limits}
        value={value}
        disabled={disabled && !isFocused}
        onChange={onChange}
      >
        <Readout className="w-11" value={slider.step ? value.toFixed(1) : value} unit={unit} />
      </SliderRow>
    </div>
  );
}
