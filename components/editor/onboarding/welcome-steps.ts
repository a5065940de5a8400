import {
  Bot,
  Check,
  CloudUpload,
  Infinity as InfinityIcon,
  Layers,
  type LucideIcon,
  MonitorSmartphone,
  Palette,
  Shapes,
  SlidersHorizontal,
  Sparkles,
  SwatchBook,
  WandSparkles,
} from 'lucide-react';
import type { UiDictionary } from '@/i18n';

interface WelcomeFeature {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly description: string;
}

export interface WelcomeStep {
  /** Null for the first step, which shows the logo. */
  readonly icon: LucideIcon | null;
  readonly title: string;
  readonly badge?: string;
  readonly description: string;
  readonly highlight: string;
  readonly features: readonly WelcomeFeature[];
}

export function getWelcomeSteps({
  intro,
  step1,
  step2,
  step3,
}: UiDictionary['onboarding']['welcome']): readonly WelcomeStep[] {
  return [
    {
      icon: null,
      ...intro,
      features: [
        { icon: Palette, ...intro.features.freeEditor },
        { icon: MonitorSmartphone, ...intro.features.allPlatforms },
        { icon: Sparkles, ...intro.features.aiGeneration },
      ],
    },
    {
      icon: SlidersHorizontal,
      ...step1,
      features: [
        { icon: Shapes, ...step1.features.advancedEditing },
        { icon: Layers, ...step1.features.flexibleAdjustment },
        { icon: InfinityIcon, ...step1.features.unlimitedExports },
      ],
    },
    {
      icon: CloudUpload,
      ...step2,
      features: [
        { icon: Check, ...step2.features.secureVault },
        { icon: Check, ...step2.features.historyRecall },
        { icon: Check, ...step2.features.seamlessSync },
      ],
    },
    {
      icon: WandSparkles,
      ...step3,
      features: [
        { icon: SwatchBook, ...step3.features.textToVision },
        { icon: Bot, ...step3.features.instantIteration },
        { icon: Sparkles, ...step3.features.premiumQuality },
      ],
    },
  ];
}
