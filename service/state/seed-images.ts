// Draws the initial images of the accounts. Ids and times are fixed, so that synced copies still match after a restart.
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { type IconSetSpec, sliceIconSetSheetSpec } from '@/lib/icon-set/icon-set-spec';
import { drawGeneration, type GenerationSubject } from '../images/generation';
import { drawIconSheet } from '../images/icon-sheet';
import type { ImageFile } from '../images/image-file';
import type { Account } from './accounts';

/**
 * There are 30 subjects, so an index wraps around at 30: index 31 yields "leaf" again, like index
 * 1. The `% 30` in `addHistory` has the same period.
 */
const SUBJECTS =
  'rocket leaf camera music cloud heart compass coffee book rabbit mountain anchor bell flame ghost key lamp moon palette plane puzzle shield ship star sun trophy umbrella wallet watch zap'.split(
    ' ',
  );
const ADJECTIVES = ['bold', 'calm', 'bright'];
const MODEL = 'gpt-image-2.6-sunburst-medium';
const SIDE = 256;
const PREVIEW_SIDE = 96;
/**
 * Months count from zero here, so this is 5 January 2026, 09:00 UTC. The times of the images and
 * exports below are whole hours added to it, independent of the clock.
 */
const FIRST_DAY = Date.UTC(2026, 0, 5, 9);
const HOUR_MS = 60 * 60 * 1000;

/**
 * Lives at module level, outside the accounts, and thus survives when they are created anew. It
 * holds promises rather than finished files.
 */
const imageCache = new Map<string, Promise<ImageFile>>();

/** Caches the images, so that a reset needn't draw them again. */
function drawOnce<Subject>(subject: Subject, draw: (subject: Subject) => Promise<ImageFile>): Promise<ImageFile> {
  // The key is the whole subject as JSON, so every value that affects the drawing must be part of
  // `subject`. Equal values in another property order would give another key.
  const key = JSON.stringify(subject);
  const file = imageCache.get(key) ?? draw(subject);
  // Stored before the drawing has finished, so that callers that ask for the same subject
  // meanwhile await the same promise and don't draw it twice.
  imageCache.set(key, file);
  return file;
}

/**
 * The side is part of the cache key but is split off before drawing, as `drawGeneration` takes it
 * separately. An upload and a history preview with the same prompt and number therefore get
 * separate entries, one at 256 and one at 96.
 */
const drawSeed = (prompt: string, number: number, side = SIDE): Promise<ImageFile> =>
  drawOnce({ prompt, model: MODEL, number, side }, ({ side, ...subject }: GenerationSubject & { side: number }) =>
    drawGeneration(subject, side),
  );

const subjectOf = (index: number): string => SUBJECTS[index % SUBJECTS.length] ?? '';
/**
 * Ids are built from the lowercase name, such as `up_pro_1`. Seeded accounts need different names
 * for their ids to differ.
 */
const prefixOf = ({ name }: Account): string => name.toLowerCase();

/**
 * Draws all files at once, then adds them in index order, because `Promise.all` keeps the order of
 * its input. Ids count from 1, while subjects and times count from 0: `up_pro_30` shows subject 29
 * and is dated 203 hours after the first day.
 */
export async function addUploads(account: Account, count: number): Promise<void> {
  const files = await Promise.all(Array.from({ length: count }, (_, index) => drawSeed(subjectOf(index), index)));
  for (const [index, file] of files.entries()) {
    account.images.addUpload({
      id: `up_${prefixOf(account)}_${index + 1}`,
      kind: 'uploaded',
      filename: `${subjectOf(index)}.png`,
      file,
      createdAt: FIRST_DAY + index * 7 * HOUR_MS,
    });
  }
}

export async function addAiImages(account: Account, count: number): Promise<void> {
  // Numbers start at 100 to stay apart from those of the uploads. Otherwise an AI image would
  // share the prompt, number and side of an upload, and so its cached file.
  const files = await Promise.all(Array.from({ length: count }, (_, index) => drawSeed(subjectOf(index), 100 + index)));
  for (const [index, file] of files.entries()) {
    // The prompt isn't unique: 30 is a multiple of the three adjectives, so index 30 repeats "A
    // bold rocket" from index 0. This text is only stored, since the drawing uses the bare
    // subject.
    const prompt = `A ${ADJECTIVES[index % ADJECTIVES.length]} ${subjectOf(index)} for an app icon`;
    account.images.addAi({
      id: `ai_${prefixOf(account)}_${index + 1}`,
      prompt,
      model: MODEL,
      file,
      generationMeta: { userDescription: prompt, usage: null, subUsage: null, styles: [] },
      createdAt: FIRST_DAY + (index * 7 + 3) * HOUR_MS,
    });
  }
}

/** A set of two sheets, a set of vector icons, and an animated icon. */
const ICON_SETS: readonly { readonly id: string; readonly spec: IconSetSpec }[] = [
  {
    id: 'set_essentials',
    spec: {
      version: 1,
      name: 'Essentials',
      icons:
        'home search settings user mail camera heart star bell lock cloud trash download calendar map phone image music video folder'.split(
          ' ',
        ),
      appearance: 'monochrome',
    },
  },
  {
    id: 'set_weather',
    spec: { version: 1, name: 'Weather', icons: ['sun', 'moon', 'cloud'], appearance: 'color', outputFormat: 'svg' },
  },
  {
    id: 'set_alarm',
    spec: {
      version: 1,
      name: 'Alarm',
      icons: ['bell'],
      appearance: 'color',
      animation: { icons: ['bell'], prompt: 'The bell rings', frameCount: 9, frameDurationMs: 80 },
    },
  },
];

export async function addIconSets(account: Account): Promise<void> {
  // Cuts each set into sheets. Each slice starts where the previous one ended, so the loop needs
  // no sheet size of its own: if the first slice of 20 icons held 16, the next would start at 16.
  // A slice must hold at least one icon, or `start` would never advance.
  const sheets = ICON_SETS.flatMap(({ id, spec }) => {
    const slices: IconSetSpec[] = [];
    for (let start = 0; start < spec.icons.length; start += slices.at(-1)?.icons.length ?? 1) {
      slices.push(sliceIconSetSheetSpec(spec, id, start));
    }
    return slices;
  });
  // The sheet's spec is both the cache key and the argument of `drawIconSheet`.
  const files = await Promise.all(sheets.map((sheet) => drawOnce(sheet, drawIconSheet)));
  // The index runs over the sheets of all sets, so the numbers in the ids count sheets, not sets.
  // Another sheet in an early set would shift the ids of the later ones.
  for (const [index, iconSet] of sheets.entries()) {
    const file = files[index];
    if (!file) continue;
    account.images.addAi({
      id: `sheet_${prefixOf(account)}_${index + 1}`,
      prompt: `${iconSet.name} icons`,
      displayName: iconSet.name,
      model: MODEL,
      file,
      generationMeta: { userDescription: iconSet.name, usage: null, subUsage: null, styles: [], iconSet },
      createdAt: FIRST_DAY + (index * 5 + 1) * HOUR_MS,
    });
  }
}

/**
 * Needs the account's uploads and AI images to exist, as it refers to them only by id. Index 31
 * points to `up_pro_2`, which has the same subject, and index 57 to `ai_pro_58`. So a count of 60
 * needs 30 uploads and at least 58 AI images.
 */
export async function addHistory(account: Account, count: number): Promise<void> {
  const previews = await Promise.all(
    Array.from({ length: count }, (_, index) => drawSeed(subjectOf(index), index, PREVIEW_SIDE)),
  );
  for (const [index, preview] of previews.entries()) {
    // Every third export has an AI image as its source.
    const isAi = index % 3 === 0;
    const prefix = prefixOf(account);
    account.history.add({
      id: `exp_${prefix}_${index + 1}`,
      exportId: `export_${prefix}_${index + 1}`,
      displayName: `${subjectOf(index)} icons`,
      sourceImageId: isAi ? null : `up_${prefix}_${(index % 30) + 1}`,
      aiGeneratedImageId: isAi ? `ai_${prefix}_${index + 1}` : null,
      createdAt: FIRST_DAY + (index * 11 + 5) * HOUR_MS,
      content: {
        previewImage: `data:image/png;base64,${preview.bytes.toString('base64')}`,
        presets: ['ios', 'android'],
        selectedSizes: {},
        customSizes: {},
        processingOptions: createDefaultProcessingOptions(),
        iconCount: 22,
        processingOptionsVersion: '2025-01-01',
        exportOptionsVersion: '2025-01-01',
      },
    });
  }
}
