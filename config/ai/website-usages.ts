/*
 * Supplies the narrower choices below the "Website" usage, where the image is a favicon.
 * `USAGE_CATEGORIES` includes the array as the `subCategories` of its `website` entry, and the
 * chosen entry's `promptSuffix` then replaces the general "website favicon, web icon, browser tab
 * optimized, ..." text. The array is plain data, `readonly` to the compiler but not frozen at run
 * time.
 */
import type { UsageSubCategory } from './usage-category';

/**
 * Since the general text is dropped, each suffix names the favicon again in its first phrase. For
 * `website-docs` the model is told "documentation website favicon, clarity and structure, ...";
 * without that phrase, nothing in the suffix would ask for an icon that works in a browser tab.
 * Ids begin with `website-`, the id of the usage, so `website-ai` can't collide with `org-ai`.
 */
export const WEBSITE_USAGES: readonly UsageSubCategory[] = [
  {
    id: 'website-ai',
    label: 'AI Tools',
    promptSuffix:
      'AI tools website favicon, effortless intelligence, one distilled idea, spark of insight, legible at the smallest size',
  },
  {
    id: 'website-saas',
    label: 'SaaS Product',
    promptSuffix:
      'SaaS product website favicon, clear product promise, compact self-contained form, dependable and current, easy to find among many tabs',
  },
  {
    id: 'website-web3',
    label: 'Web3 / DApp',
    promptSuffix:
      'Web3 dapp website favicon, decentralized network, tight interlinked symbol, reduced to essentials, bold and transparent',
  },
  {
    id: 'website-creator',
    label: 'Creator Platform',
    promptSuffix:
      'creator platform favicon, personal expression, spontaneous lively gesture, community energy, strong simple shape',
  },
  {
    id: 'website-devtools',
    label: 'Developer Tools',
    promptSuffix: 'developer tools website favicon, coding, API, open source, technical platform, dev-friendly',
  },
  {
    id: 'website-ecommerce',
    label: 'E-commerce',
    promptSuffix:
      'e-commerce website favicon, easy trustworthy buying, friendly solid form, uncluttered silhouette, inviting at first glance',
  },
  {
    id: 'website-community',
    label: 'Community / Forum',
    promptSuffix:
      'community forum website favicon, conversation and belonging, forms leaning toward each other, warm simplicity, open to everyone',
  },
  {
    id: 'website-portfolio',
    label: 'Portfolio',
    promptSuffix:
      'portfolio website favicon, individual point of view, distinctive minimal form, attention to craft, quiet creative confidence',
  },
  {
    id: 'website-blog',
    label: 'Blog / Newsletter',
    promptSuffix:
      'blog and newsletter favicon, personal voice, simple editorial character, thoughtful and unhurried, worth returning to',
  },
  {
    id: 'website-docs',
    label: 'Documentation',
    promptSuffix:
      'documentation website favicon, clarity and structure, orderly layered composition, calm reliability, helpful and precise',
  },
  {
    id: 'website-directory',
    label: 'Directory / Listing',
    promptSuffix:
      'directory website favicon, quick orientation, neatly organized parts, one clear focal point, useful and comprehensive',
  },
  {
    id: 'website-news',
    label: 'News & Media',
    promptSuffix:
      'news media website favicon, credible immediacy, compact decisive form, alert and independent, authoritative at a glance',
  },
  {
    id: 'website-education',
    label: 'Education / Course',
    promptSuffix:
      'online course website favicon, step-by-step growth, open friendly form, clear path upward, motivating and focused',
  },
  {
    id: 'website-event',
    label: 'Event / Conference',
    promptSuffix:
      'conference website favicon, gathering momentum, radiating focal composition, shared anticipation, energetic welcome',
  },
];
