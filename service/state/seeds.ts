// The accounts that exist from the start, and what they hold.
import { drawGeneration, type GenerationSubject } from '../pictures/generation';
import type { Picture } from '../pictures/picture';
import type { Account, Accounts, NewAccount } from './accounts';

const PASSWORD = 'Password1';

/** Ids are fixed, so that an application stays signed in when the service starts anew. */
const ACCOUNTS: readonly NewAccount[] = [
  {
    id: 'user_pro',
    email: 'pro@glimbra.example',
    name: 'Pro',
    password: PASSWORD,
    tier: 200,
    credits: { subscription: 30_000, bonus: 4_000, purchased: 16_000 },
  },
  {
    id: 'user_free',
    email: 'free@glimbra.example',
    name: 'Free',
    password: PASSWORD,
    credits: { free: 500 },
  },
  { id: 'user_empty', email: 'empty@glimbra.example', name: 'Empty', password: PASSWORD },
  {
    id: 'user_system',
    email: 'system@glimbra.example',
    name: 'System',
    password: PASSWORD,
    tier: 300,
    isSystem: true,
    credits: { subscription: 100_000 },
  },
];

export function addSeedAccounts(accounts: Accounts): void {
  for (const account of ACCOUNTS) accounts.add(account);
}

export async function fillSeedAccount(account: Account): Promise<void> {
  if (account.id === 'user_empty') await addUploads(account, 3);
  if (account.id !== 'user_pro') return;
  await addUploads(account, 30);
  await addAiImages(account, 60);
  addHistory(account, 60);
}

const SUBJECTS = [
  'rocket',
  'leaf',
  'camera',
  'music',
  'cloud',
  'heart',
  'compass',
  'coffee',
  'book',
  'rabbit',
  'mountain',
  'anchor',
  'bell',
  'flame',
  'ghost',
  'key',
  'lamp',
  'moon',
  'palette',
  'plane',
  'puzzle',
  'shield',
  'ship',
  'star',
  'sun',
  'trophy',
  'umbrella',
  'wallet',
  'watch',
  'zap',
] as const;
const ADJECTIVES = ['bold', 'calm', 'bright'] as const;
const MODEL = 'gpt-image-2.6-sunburst-medium';
const SIDE = 256;
const FIRST_DAY = Date.UTC(2026, 0, 5, 9);
const HOUR_MS = 60 * 60 * 1000;

const subjectOf = (index: number): string => SUBJECTS[index % SUBJECTS.length] ?? 'star';

const drawings = new Map<string, Promise<Picture>>();

/** Kept for good: a reset would have them drawn again. */
function drawSeed(subject: GenerationSubject): Promise<Picture> {
  const key = JSON.stringify(subject);
  const drawing = drawings.get(key) ?? drawGeneration(subject, SIDE);
  drawings.set(key, drawing);
  return drawing;
}

async function addUploads(account: Account, count: number): Promise<void> {
  const drawn = Array.from({ length: count }, async (_, index) => {
    const subject = subjectOf(index);
    return { subject, picture: await drawSeed({ prompt: subject, model: 'upload', number: index }) };
  });
  for (const [index, { subject, picture }] of (await Promise.all(drawn)).entries()) {
    account.images.addUpload({
      id: `up_${account.name.toLowerCase()}_${index + 1}`,
      kind: 'uploaded',
      filename: `${subject}.png`,
      picture,
      createdAt: FIRST_DAY + index * 7 * HOUR_MS,
    });
  }
}

async function addAiImages(account: Account, count: number): Promise<void> {
  const drawn = Array.from({ length: count }, async (_, index) => {
    const prompt = `A ${ADJECTIVES[index % ADJECTIVES.length]} ${subjectOf(index)} for an app icon`;
    return { prompt, picture: await drawSeed({ prompt: subjectOf(index), model: MODEL, number: index }) };
  });
  for (const [index, { prompt, picture }] of (await Promise.all(drawn)).entries()) {
    account.images.addAi({
      id: `ai_${account.name.toLowerCase()}_${index + 1}`,
      prompt,
      model: MODEL,
      picture,
      generationMeta: { userDescription: prompt, usage: null, subUsage: null, styles: [] },
      createdAt: FIRST_DAY + (index * 7 + 3) * HOUR_MS,
    });
  }
}

function addHistory(account: Account, count: number): void {
  const uploads = account.images.uploads();
  const aiImages = account.images.aiImages();
  for (let index = 0; index < count; index++) {
    const isAi = index % 3 === 0;
    const image = isAi ? aiImages[index % aiImages.length] : uploads[index % uploads.length];
    account.history.add({
      id: `exp_${account.name.toLowerCase()}_${index + 1}`,
      exportId: `export_${account.name.toLowerCase()}_${index + 1}`,
      displayName: `Icons ${index + 1}`,
      sourceImageId: isAi ? null : (image?.id ?? null),
      aiGeneratedImageId: isAi ? (image?.id ?? null) : null,
      createdAt: FIRST_DAY + (index * 11 + 5) * HOUR_MS,
      content: {
        previewImage: null,
        presets: ['ios', 'android'],
        selectedSizes: {},
        customSizes: {},
        processingOptions: {},
        iconCount: 24,
        processingOptionsVersion: 1,
        exportOptionsVersion: 1,
      },
    });
  }
}
