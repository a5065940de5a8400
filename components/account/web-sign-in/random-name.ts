/** Nobody is asked for a name to sign up. The settings change it. */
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

/** Such as Cosmic_Otter_42. */
export function createRandomName(): string {
  const adjective = RANDOM_NAME_ADJECTIVES[pick(RANDOM_NAME_ADJECTIVES.length)];
  const animal = RANDOM_NAME_ANIMALS[pick(RANDOM_NAME_ANIMALS.length)];
  return `${adjective}_${animal}_${pick(1000)}`;
}
