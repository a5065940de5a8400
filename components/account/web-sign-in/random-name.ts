/** The sign-up form doesn't ask for a name, so new accounts get a random one. Users can change it in the settings. */
const RANDOM_NAME_ADJECTIVES = [
  'Happy',
  'Lucky',
  'Clever',
  'Swift',
  'Brave',
  'Bright',
  'Gentle',
  'Mighty',
  'Jolly',
  'Cosmic',
  'Sunny',
  'Cozy',
  'Sparkly',
  'Dreamy',
  'Cheerful',
  'Playful',
  'Bouncy',
  'Fluffy',
  'Shiny',
  'Peppy',
] as const;

const RANDOM_NAME_ANIMALS = [
  'Panda',
  'Fox',
  'Bear',
  'Tiger',
  'Owl',
  'Rabbit',
  'Dragon',
  'Phoenix',
  'Dolphin',
  'Koala',
  'Penguin',
  'Otter',
  'Wolf',
  'Deer',
  'Eagle',
  'Unicorn',
  'Lynx',
  'Hedgehog',
  'Raccoon',
  'Sloth',
] as const;

const pick = (count: number) => Math.floor(Math.random() * count);

/** Returns a name such as Cosmic_Otter_42. */
export function createRandomName(): string {
  const adjective = RANDOM_NAME_ADJECTIVES[pick(RANDOM_NAME_ADJECTIVES.length)];
  const animal = RANDOM_NAME_ANIMALS[pick(RANDOM_NAME_ANIMALS.length)];
  return `${adjective}_${animal}_${pick(1000)}`;
}
