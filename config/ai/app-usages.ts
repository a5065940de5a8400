import type { UsageSubCategory } from './usage-category';

export const APP_USAGES: readonly UsageSubCategory[] = [
  {
    id: 'app-ai',
    label: 'AI Assistant',
    promptSuffix:
      'AI assistant app icon, artificial intelligence, smart automation, futuristic tech, neural network aesthetic',
  },
  {
    id: 'app-crypto',
    label: 'Crypto / Web3',
    promptSuffix:
      'crypto wallet app icon, digital ownership, securely interlocked composition, tamper-proof presence, forward-looking confidence',
  },
  {
    id: 'app-social',
    label: 'Social Media',
    promptSuffix:
      'social media app icon, human connection, open inviting gesture, lively friendly energy, recognizable among many apps',
  },
  {
    id: 'app-creator',
    label: 'Creator Tools',
    promptSuffix:
      'creator tools app icon, ideas taking shape, expressive confident gesture, creative momentum, playful yet professional',
  },
  {
    id: 'app-fintech',
    label: 'FinTech',
    promptSuffix:
      'fintech app icon, money made simple, stable balanced composition, sense of steady growth, secure and approachable',
  },
  {
    id: 'app-productivity',
    label: 'Productivity',
    promptSuffix:
      'productivity app icon, focus and order, tidy purposeful composition, calm sense of progress, nothing superfluous',
  },
  {
    id: 'app-health',
    label: 'Health & Fitness',
    promptSuffix:
      'health and fitness app icon, vitality and balance, energetic upward movement, fresh and life-affirming, encouraging rather than clinical',
  },
  {
    id: 'app-entertainment',
    label: 'Entertainment',
    promptSuffix:
      'entertainment app icon, anticipation and fun, theatrical staging, dynamic composition, impossible to overlook',
  },
  {
    id: 'app-shopping',
    label: 'Shopping',
    promptSuffix:
      'shopping app icon, delight of discovery, generous inviting presence, tempting yet tasteful, easy and trustworthy',
  },
  {
    id: 'app-photo',
    label: 'Photo & Video',
    promptSuffix:
      'photo and video app icon, moment caught in perfect light, clear focal point, sense of depth, precise creative craft',
  },
  {
    id: 'app-music',
    label: 'Music & Audio',
    promptSuffix:
      'music and audio app icon, rhythm and flow, wave-like movement, feeling of sound made visible, immersive mood',
  },
  {
    id: 'app-food',
    label: 'Food & Delivery',
    promptSuffix:
      'food delivery app icon, fresh and appetizing, plump generous presence, warm hospitality, quick friendly service',
  },
  {
    id: 'app-dating',
    label: 'Dating',
    promptSuffix:
      'dating app icon, warmth and attraction, gentle curves that meet, flirtatious spark, sincere and modern',
  },
  {
    id: 'app-travel',
    label: 'Travel',
    promptSuffix:
      'travel app icon, spirit of adventure, feeling of open horizons, light forward movement, longing to set off',
  },
  {
    id: 'app-education',
    label: 'Education',
    promptSuffix:
      'education app icon, curiosity and growth, moment of understanding, friendly encouraging character, smart without being stiff',
  },
  {
    id: 'app-news',
    label: 'News & Reading',
    promptSuffix:
      'news and reading app icon, clarity and credibility, decisive editorial composition, sense of the present moment, calm authority',
  },
  {
    id: 'app-weather',
    label: 'Weather',
    promptSuffix: 'weather app icon, changing sky, airy atmospheric mood, soft natural movement, readable at a glance',
  },
  {
    id: 'app-utilities',
    label: 'Utilities',
    promptSuffix:
      'utility app icon, dependable everyday tool, compact functional form, purposeful details only, quietly clever',
  },
  {
    id: 'app-business',
    label: 'Business',
    promptSuffix:
      'business app icon, competence and reliability, structured upright composition, understated confidence, polished professional tone',
  },
  {
    id: 'app-lifestyle',
    label: 'Lifestyle',
    promptSuffix:
      'lifestyle app icon, everyday well-being, relaxed natural rhythm, tasteful contemporary mood, personal and inspiring',
  },
  {
    id: 'app-kids',
    label: 'Kids & Family',
    promptSuffix:
      'kids and family app icon, playful and safe, chunky childlike proportions, friendly innocent charm, joy at first sight',
  },
];
