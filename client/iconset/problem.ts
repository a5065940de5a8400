/** Problems that the screens describe in the user's language. Agents get the message. */
export type IconSetProblemKind = keyof typeof MESSAGES;

const MESSAGES = {
  otherTab: 'Another tab is generating an icon set. Wait until it has finished, or pause it there.',
  pausedElsewhere: 'Another tab has left an icon set unfinished. Resume or cancel it first.',
  finishedElsewhere: 'Another tab has finished or cancelled this icon set.',
  nameTaken: 'An icon with this name already exists in the set',
  stillDrawn: 'Some images of this set are still being generated. Try again once they are finished.',
  beingRevised:
    'A new version of this set is being generated and will contain the old image. Once it is finished, regenerate the icon in the new version.',
  namesRepeated: 'Several icons are called {names}. Rename them first.',
} as const;

export class IconSetProblem extends Error {
  readonly kind: IconSetProblemKind;
  readonly names: string;

  constructor(kind: IconSetProblemKind, names: readonly string[] = []) {
    const list = names.map((name) => `"${name}"`).join(', ');
    super(MESSAGES[kind].replace('{names}', () => list));
    this.kind = kind;
    this.names = list;
  }
}

/** Thrown when the price is higher than the caller has agreed to. */
export class PriceIncreasedError extends Error {
  constructor(
    /** The current price, in hundredths of a credit. */
    readonly price: number,
  ) {
    super(`Budget required: maxCredits must cover ${price} integer credit units (100 = 1 credit).`);
  }
}
