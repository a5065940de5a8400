import { useEffect, useRef, useState } from 'react';
import { DesignBriefRewriteButton, ModelSeriesPicker, ModelSeriesSelect } from '@/components/ai';
import { TextArea } from '@/components/ui';
import { DESIGN_BRIEF_REWRITE_TEXTS } from '@/config/ai/design-brief-rewrite-texts';
import { useLanguage } from '@/i18n';
import { getDefaultGenerationModelId } from '@/lib/ai/default-models';
import { createAppIconBrief } from '@/lib/ai/design-brief';
import { getBuiltInAiModelCatalog } from '@/lib/ai/model-catalog';
import { AI_EDIT_SERIES, AI_GENERATION_SERIES, AI_UPSCALE_SERIES } from '@/lib/ai/model-series';
import { groupModelsIntoSeries } from '@/lib/ai/model-series-groups';
import { Column, Sheet } from './frame';
import { showPage } from './show-page';

// For developers: the AI panel's controls, at /gallery/ai.html. `language=ja` shows another language.

const CHOICES = { style: 'flat', usage: 'app', subUsage: null };
const DIRECTION = 'Hot-air balloon at sunrise, striped canopy, soft light';
const REWRITTEN =
  'Hot-air balloon at sunrise, seen from slightly below. Wide striped canopy in red, cream and amber, small wicker basket, soft warm light from the left.';

/** Fakes the service. A number at the end of the description is the response's status, or 100 for no response. */
const originalFetch = window.fetch;
window.fetch = async (input, options) => {
  if (input !== '/api/ai/rewrite') return originalFetch(input, options);
  const { description } = JSON.parse(String(options?.body));
  const status = Number(/\d{3}$/.exec(description)?.[0] ?? 200);
  if (status === 100) return new Promise(() => {});
  return Response.json({ description: REWRITTEN }, { status });
};

interface DirectionProps {
  readonly start: string;
  readonly userId?: string | null;
  /** Presses the button at once, to show the resulting state. */
  readonly pressed?: boolean;
  readonly disabled?: boolean;
}

function Direction({ start, userId = 'ada', pressed, disabled }: DirectionProps) {
  const [description, setDescription] = useState(start);
  const texts = DESIGN_BRIEF_REWRITE_TEXTS[useLanguage().language];
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (pressed) row.current?.querySelector('button')?.click();
  }, [pressed]);
  return (
    <div className="w-82 rounded-float border border-line bg-panel px-4 py-2">
      <div ref={row} className="mb-1 flex flex-wrap items-center text-ui">
        <span className="text-fg-muted">{texts.direction}</span>
        <DesignBriefRewriteButton
          brief={createAppIconBrief(description, CHOICES)}
          userId={userId}
          onSignIn={() => setDescription('Sign in, please')}
          onChange={setDescription}
          disabled={disabled}
        />
      </div>
      <TextArea
        rows={4}
        aria-label={texts.direction}
        value={description}
        onChange={({ target }) => setDescription(target.value)}
      />
    </div>
  );
}

const catalog = getBuiltInAiModelCatalog();
const generation = groupModelsIntoSeries(catalog.generation, AI_GENERATION_SERIES);

function Models() {
  const [model, setModel] = useState(getDefaultGenerationModelId);
  const [upscaler, setUpscaler] = useState('recraft-crisp-upscale');
  const [preferences, setPreferences] = useState<Readonly<Record<string, string>>>({});
  const choice = {
    selectedModel: model,
    onModelChange: setModel,
    seriesVariantPreferences: preferences,
    onSeriesVariantChange: (group: string, id: string) => setPreferences({ ...preferences, [group]: id }),
  };
  const upscaling = groupModelsIntoSeries(catalog.upscale, AI_UPSCALE_SERIES);
  return (
    <div className="flex items-start gap-5">
      <Column title="Price list" className="w-82 rounded-float bg-float p-1">
        <ModelSeriesPicker series={generation} compact {...choice} />
      </Column>
      <Column title="Smallest dock" className="w-72 rounded-float bg-float p-1">
        <ModelSeriesPicker series={generation} compact {...choice} />
      </Column>
      <Column title="In a dialog" className="w-87">
        <ModelSeriesPicker series={groupModelsIntoSeries(catalog.edit, AI_EDIT_SERIES)} {...choice} />
      </Column>
      <Column title="Field" className="w-82">
        <ModelSeriesSelect label="AI Model" series={generation} {...choice} />
        <ModelSeriesSelect label="AI Model" series={generation} {...choice} disabled className="my-5" />
        <ModelSeriesPicker series={upscaling} selectedModel={upscaler} onModelChange={setUpscaler} />
      </Column>
    </div>
  );
}

function Controls() {
  return (
    <main className="flex flex-col gap-5 p-8">
      <Sheet title="Rewrite">
        <div className="flex flex-wrap items-end gap-5">
          <Direction start="" />
          <Direction start={DIRECTION} />
          <Direction start={DIRECTION} disabled />
          <Direction start={`${DIRECTION} 100`} pressed />
          <Direction start={`${DIRECTION} 200`} pressed />
          <Direction start={`${DIRECTION} 429`} pressed />
          <Direction start={`${DIRECTION} 503`} pressed />
          <Direction start={DIRECTION} userId={null} />
        </div>
      </Sheet>
      <Models />
    </main>
  );
}

await showPage(Controls);
