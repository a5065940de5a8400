// The subscription plans as pages show them. The service decides what an account may do.
import { AI_GENERATION_MODELS } from '../ai/generation-models';

/**
 * The numbers are also the keys of SUBSCRIPTION_PLANS. Its Record type needs an entry for each of
 * them, so a new tier doesn't compile without a plan.
 */
export const SUBSCRIPTION_TIERS = { FREE: 0, BASIC: 100, PRO: 200, PREMIUM: 300 } as const;

export type SubscriptionTier = (typeof SUBSCRIPTION_TIERS)[keyof typeof SUBSCRIPTION_TIERS];

export interface SubscriptionPlan {
  readonly tier: SubscriptionTier;
  readonly name: string;
  readonly displayName: string;
  readonly description: string;
  /** Whole credits per month. */
  readonly credits: number;
  readonly maxMaterialsCount: number;
  /** Days until materials expire in the cloud; absent when they never do. */
  readonly materialsTTLDays?: number;
  readonly cloudSyncEnabled: boolean;
  readonly maxConcurrentAIJobs: number;
  readonly maxBatchSize: number;
  readonly recommended?: boolean;
  /**
   * A fixed list for the free plan. Paid plans build a new array on each read, so two reads are
   * equal but not identical.
   */
  readonly features: readonly string[];
}

/**
 * The price of one image in credits, read once when the module loads. If the model isn't in the
 * map, an image counts as 1 credit.
 */
const creditsPerImage = AI_GENERATION_MODELS.get('seeddream-5-lite')?.costMultiplier ?? 1;

/** How many images the credits pay for, with the model that most users start with. */
export const planGenerationCount = (credits: number): number => Math.floor(credits / creditsPerImage);

/**
 * Derives the feature texts from the plan's own numbers, so that both change together. `queue`
 * begins the line about the task queue, and `more` is added at the end.
 */
function paidPlan(
  plan: Omit<SubscriptionPlan, 'features'>,
  queue: string,
  ...more: readonly string[]
): SubscriptionPlan {
  return {
    ...plan,
    // A getter, so the count and the number format are worked out when the list is read, not when
    // the module loads. Spreading a finished plan would call it once and keep that list.
    get features() {
      return [
        `${planGenerationCount(plan.credits)} icon generations per month`,
        `Up to ${plan.maxConcurrentAIJobs} concurrent AI generation tasks`,
        `Generate up to ${plan.maxBatchSize} images per batch`,
        `${queue} priority AI task queue`,
        `Unlimited Cloud Sync (up to ${plan.maxMaterialsCount.toLocaleString()} items)`,
        ...more,
      ];
    },
  };
}

/**
 * The free plan's texts are written out by hand: a change to its batch size, expiry or material
 * limit must be repeated in them. Its `credits` are 0 because the 5 credits in the text come with
 * registration, not monthly.
 */
export const SUBSCRIPTION_PLANS: Readonly<Record<SubscriptionTier, SubscriptionPlan>> = {
  0: {
    tier: 0,
    name: 'free',
    displayName: 'Free',
    description: 'Get started with basic features',
    credits: 0,
    maxMaterialsCount: 100,
    materialsTTLDays: 30,
    cloudSyncEnabled: true,
    maxConcurrentAIJobs: 4,
    maxBatchSize: 4,
    features: [
      '5 free credits on registration',
      'AI image generation (with credits)',
      'Generate up to 4 images per batch',
      '30-day cloud storage for AI images',
      'Permanent local storage',
      'Up to 100 materials',
    ],
  },
  100: paidPlan(
    {
      tier: 100,
      name: 'basic',
      displayName: 'Creator',
      description: 'Best first plan for more monthly AI credits',
      credits: 80,
      maxMaterialsCount: 1000,
      cloudSyncEnabled: true,
      maxConcurrentAIJobs: 8,
      maxBatchSize: 2,
      recommended: true,
    },
    'Standard',
  ),
  200: paidPlan(
    {
      tier: 200,
      name: 'pro',
      displayName: 'Pro',
      description: 'Best for individual creators',
      credits: 180,
      maxMaterialsCount: 10_000,
      cloudSyncEnabled: true,
      maxConcurrentAIJobs: 12,
      maxBatchSize: 4,
    },
    'High',
    'Priority support',
  ),
  300: paidPlan(
    {
      tier: 300,
      name: 'premium',
      displayName: 'Premium',
      description: 'For professional designers and teams',
      credits: 400,
      maxMaterialsCount: 25_000,
      cloudSyncEnabled: true,
      maxConcurrentAIJobs: 20,
      maxBatchSize: 4,
    },
    'Highest',
    'Priority support',
  ),
};
