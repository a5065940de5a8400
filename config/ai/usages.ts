import { APP_USAGES } from './app-usages';
import { GAME_USAGES } from './game-usages';
import { ORGANIZATION_USAGES } from './organization-usages';
import type { UsageCategory } from './usage-category';
import { WEBSITE_USAGES } from './website-usages';

/** In the order in which pickers and tools list them. */
export const USAGE_CATEGORIES: readonly UsageCategory[] = [
  {
    id: 'app',
    label: 'App',
    promptSuffix: 'application icon, app store optimized, professional app design',
    subCategories: APP_USAGES,
  },
  {
    id: 'game',
    label: 'Game',
    promptSuffix: 'game icon, gaming aesthetic, appealing to gamers',
    subCategories: GAME_USAGES,
  },
  {
    id: 'organization',
    label: 'Organization / Company',
    promptSuffix: 'corporate logo, brand identity, professional company symbol, vector-like, scalable',
    subCategories: ORGANIZATION_USAGES,
  },
  {
    id: 'website',
    label: 'Website',
    promptSuffix: 'website favicon, web icon, browser tab optimized, digital presence, web-ready',
    subCategories: WEBSITE_USAGES,
  },
];
