import type { UsageSubCategory } from './usage-category';

export const GAME_USAGES: readonly UsageSubCategory[] = [
  {
    id: 'game-acg',
    label: 'ACG / Anime',
    promptSuffix:
      'anime game icon, Japanese anime style, vibrant colors, cute or beautiful character, otaku aesthetic, gacha game style',
  },
  {
    id: 'game-moba',
    label: 'MOBA',
    promptSuffix:
      'MOBA game icon, heroic champion presence, fierce competitive energy, aura of magical power, ready to strike',
  },
  {
    id: 'game-battle-royale',
    label: 'Battle Royale',
    promptSuffix:
      'battle royale game icon, last-one-standing tension, rugged survivor attitude, high-stakes action, defiant stance',
  },
  {
    id: 'game-roguelike',
    label: 'Roguelike',
    promptSuffix:
      'roguelike game icon, perilous dungeon mood, mysterious relic quality, sense of danger and luck, lure of the unknown',
  },
  {
    id: 'game-open-world',
    label: 'Open World',
    promptSuffix:
      'open world game icon, epic sense of scale, call of distant lands, spirit of a lone explorer, freedom to roam',
  },
  {
    id: 'game-survival',
    label: 'Survival',
    promptSuffix:
      'survival game icon, raw wilderness mood, weathered improvised character, lonely determination, tense and resourceful',
  },
  {
    id: 'game-cozy',
    label: 'Cozy / Relaxing',
    promptSuffix:
      'cozy game icon, homely comfort, gentle unhurried mood, small charming details, relaxed storybook feeling',
  },
  {
    id: 'game-action',
    label: 'Action',
    promptSuffix:
      'action game icon, explosive motion, strong diagonal pose, split-second tension, adrenaline and impact',
  },
  {
    id: 'game-rpg',
    label: 'RPG',
    promptSuffix:
      'fantasy RPG game icon, legendary quest atmosphere, ornate heroic detail, ancient magic, sense of destiny',
  },
  {
    id: 'game-shooter',
    label: 'Shooter',
    promptSuffix: 'shooter game icon, tactical focus, hard-edged silhouette, intense readiness, cool under fire',
  },
  {
    id: 'game-mmo',
    label: 'MMO',
    promptSuffix:
      'MMO game icon, grand shared world, emblematic heroic form, epic fantasy splendor, sense of alliance and legacy',
  },
  {
    id: 'game-strategy',
    label: 'Strategy',
    promptSuffix:
      'strategy game icon, commanding authority, heraldic clarity, deliberate balanced composition, cunning and imposing',
  },
  {
    id: 'game-sandbox',
    label: 'Sandbox',
    promptSuffix:
      'sandbox game icon, build-anything creativity, modular constructed form, playful exploration, endless possibility',
  },
  {
    id: 'game-puzzle',
    label: 'Puzzle',
    promptSuffix:
      'puzzle game icon, satisfying logic, neatly interlocking forms, playful challenge, clever and inviting',
  },
  {
    id: 'game-casual',
    label: 'Casual',
    promptSuffix:
      'casual game icon, instant lighthearted fun, big bouncy proportions, cheerful personality, irresistible tap-me appeal',
  },
  {
    id: 'game-idle',
    label: 'Idle / Clicker',
    promptSuffix:
      'idle clicker game icon, rewarding abundance, plump treasure-like form, feeling of endless growth, gleeful satisfaction',
  },
  {
    id: 'game-visual-novel',
    label: 'Visual Novel',
    promptSuffix:
      'visual novel game icon, emotional storytelling, expressive character focus, intimate cinematic mood, hint of a secret',
  },
  {
    id: 'game-dating-sim',
    label: 'Dating Sim',
    promptSuffix:
      'dating sim game icon, charming romantic character, shy tenderness, heart-fluttering moment, sweet and hopeful mood',
  },
  {
    id: 'game-rhythm',
    label: 'Rhythm / Music',
    promptSuffix:
      'rhythm game icon, pulsing musical energy, beat-like repetition of shapes, perfectly timed movement, concert-stage excitement',
  },
  {
    id: 'game-social',
    label: 'Social / Party',
    promptSuffix:
      'party game icon, laughter among friends, goofy exaggerated expression, cheerful chaos, spontaneous and welcoming',
  },
  {
    id: 'game-tower-defense',
    label: 'Tower Defense',
    promptSuffix:
      'tower defense game icon, sturdy fortified form, watchful elevated stance, toy-like strategic charm, braced for attack',
  },
  {
    id: 'game-adventure',
    label: 'Adventure',
    promptSuffix:
      'adventure game icon, mystery waiting to be discovered, well-traveled character, bold sense of journey, wonder and courage',
  },
  {
    id: 'game-simulation',
    label: 'Simulation',
    promptSuffix:
      'simulation game icon, believable miniature world, well-observed functional detail, satisfying sense of control, quiet fascination',
  },
  {
    id: 'game-sports',
    label: 'Sports',
    promptSuffix: 'sports game icon, athletic power, dynamic mid-action pose, competitive spirit, moment of triumph',
  },
  {
    id: 'game-racing',
    label: 'Racing',
    promptSuffix: 'racing game icon, extreme speed, low aerodynamic stance, streaking forward motion, roaring energy',
  },
  {
    id: 'game-horror',
    label: 'Horror',
    promptSuffix:
      'horror game icon, creeping dread, unsettling half-hidden form, something subtly wrong, suggestive rather than gory',
  },
  {
    id: 'game-fighting',
    label: 'Fighting',
    promptSuffix: 'fighting game icon, fierce rivalry, powerful striking pose, burst of impact energy, unbroken will',
  },
  {
    id: 'game-platformer',
    label: 'Platformer',
    promptSuffix:
      'platformer game icon, plucky heroic character, springy mid-jump energy, mischievous spirit, classic run-and-jump charm',
  },
  {
    id: 'game-card',
    label: 'Card & Board',
    promptSuffix:
      'card and board game icon, tabletop tradition, elegant symbolic motif, friendly battle of wits, quiet tension before the next move',
  },
  {
    id: 'game-arcade',
    label: 'Arcade',
    promptSuffix:
      'arcade game icon, fast pick-up-and-play fun, punchy simplified forms, feverish high-score excitement, instant recognition',
  },
  {
    id: 'game-educational',
    label: 'Educational',
    promptSuffix:
      'educational game icon, playful discovery, friendly clever character, proud little success, encouraging and age-appropriate',
  },
];
