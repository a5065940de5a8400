/*
 * Supplies the narrower choices below the "Organization / Company" usage, each pairing an id and a
 * label for people with a text for the image model. `USAGE_CATEGORIES` takes over the whole array
 * as the `subCategories` of its `organization` entry, and nothing runs here beyond building that
 * constant. When one of these choices applies, its `promptSuffix` stands in for the general
 * "corporate logo, brand identity, ..." text instead of being appended to it. The import brings in
 * a type alone and disappears when compiled, so loading this module pulls in no other.
 */
import type { UsageSubCategory } from './usage-category';

/**
 * Each suffix must say by itself what kind of image is wanted. With `org-fintech`, the model gets
 * "fintech company logo, modern financial confidence, ..." and no longer the general "vector-like,
 * scalable", so a new entry also needs "logo" in its opening phrase. The `org-` prefix separates
 * ids whose topic also occurs under another usage, such as `org-saas` and `website-saas`. The
 * annotation widens ids to plain strings: the compiler reports a missing field, but neither a
 * duplicate id nor a reference elsewhere to an id that was renamed.
 */
export const ORGANIZATION_USAGES: readonly UsageSubCategory[] = [
  {
    id: 'org-ai',
    label: 'AI / Machine Learning',
    promptSuffix:
      'artificial intelligence company logo, emergent intelligence, connected modular structure, distilled abstract idea, visionary yet grounded',
  },
  {
    id: 'org-web3',
    label: 'Web3 / Blockchain',
    promptSuffix:
      'blockchain company logo, decentralized trust, linked equal units, transparent logical structure, bold next-generation identity',
  },
  {
    id: 'org-saas',
    label: 'SaaS / Cloud',
    promptSuffix:
      'cloud software company logo, seamless flow, light modular construction, effortless simplicity, scalable and dependable',
  },
  {
    id: 'org-fintech',
    label: 'FinTech',
    promptSuffix:
      'fintech company logo, modern financial confidence, compact secure form, upward momentum, fresh and credible',
  },
  {
    id: 'org-greentech',
    label: 'GreenTech / Climate',
    promptSuffix:
      'climate technology company logo, renewal and responsibility, natural growth guided by engineering, sense of balance, hopeful and credible',
  },
  {
    id: 'org-biotech',
    label: 'BioTech / HealthTech',
    promptSuffix: 'biotech company logo, living systems, organic symmetry, scientific precision, caring and pioneering',
  },
  {
    id: 'org-ecommerce',
    label: 'E-commerce',
    promptSuffix:
      'e-commerce company logo, effortless exchange, friendly forward movement, memorable simple form, trusted by everyday buyers',
  },
  {
    id: 'org-gaming',
    label: 'Gaming / Esports',
    promptSuffix:
      'esports company logo, fierce fighting spirit, sharp aggressive stance, unmistakable silhouette, team pride',
  },
  {
    id: 'org-media',
    label: 'Media / Entertainment',
    promptSuffix:
      'media and entertainment company logo, storytelling presence, cinematic boldness, rhythmic dynamic form, iconic and adaptable',
  },
  {
    id: 'org-edtech',
    label: 'EdTech',
    promptSuffix:
      'education technology company logo, learning and progress, open upward gesture, bright curious spirit, approachable and credible',
  },
  {
    id: 'org-mobility',
    label: 'Mobility / Automotive',
    promptSuffix:
      'mobility and automotive company logo, engineered motion, streamlined silhouette, balanced forward tension, premium and future-ready',
  },
  {
    id: 'org-foodtech',
    label: 'FoodTech',
    promptSuffix:
      'food technology company logo, freshness meets innovation, simple natural form, honest ingredients, wholesome and modern',
  },
  {
    id: 'org-tech',
    label: 'Technology',
    promptSuffix:
      'technology company logo, inventive precision, form reduced to its essence, smart use of negative space, timeless and scalable',
  },
  {
    id: 'org-finance',
    label: 'Finance / Banking',
    promptSuffix:
      'banking and finance company logo, stability and stewardship, solid symmetrical form, quiet dignity, enduring trust',
  },
  {
    id: 'org-consulting',
    label: 'Consulting',
    promptSuffix:
      'consulting company logo, clear insight, many paths converging on one point, composed restraint, assured and impartial',
  },
  {
    id: 'org-legal',
    label: 'Legal',
    promptSuffix:
      'legal services company logo, fairness and authority, classical balanced proportions, strong upright structure, discreet and dignified',
  },
  {
    id: 'org-realestate',
    label: 'Real Estate',
    promptSuffix:
      'real estate company logo, sense of place and belonging, architectural structure, welcoming openness, solid premium character',
  },
  {
    id: 'org-logistics',
    label: 'Logistics / Supply Chain',
    promptSuffix:
      'logistics company logo, reliable movement, linked directional form, efficient compact composition, recognizable at a distance',
  },
  {
    id: 'org-manufacturing',
    label: 'Manufacturing',
    promptSuffix:
      'manufacturing company logo, industrial strength, robust weighty form, parts working as one, built to last',
  },
  {
    id: 'org-retail',
    label: 'Retail',
    promptSuffix:
      'retail company logo, inviting everyday appeal, simple generous form, cheerful familiarity, memorable from across the street',
  },
  {
    id: 'org-hospitality',
    label: 'Hospitality',
    promptSuffix:
      'hospitality company logo, gracious welcome, elegant flowing gesture, comfort and attentive care, understated luxury',
  },
  {
    id: 'org-nonprofit',
    label: 'Non-profit / NGO',
    promptSuffix: 'non-profit NGO logo, charity, social cause, community service, meaningful and trustworthy',
  },
  {
    id: 'org-agency',
    label: 'Creative Agency',
    promptSuffix:
      'creative agency logo, original thinking, unexpected visual twist, fearless composition, polished with personality',
  },
  {
    id: 'org-sports',
    label: 'Sports / Fitness',
    promptSuffix:
      'sports and fitness company logo, strength and momentum, dynamic athletic gesture, bold unified silhouette, motivating team spirit',
  },
];
