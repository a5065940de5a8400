/** The cards with which the agent asks questions, and the user's answers. */

export type AgentCardType = 'question' | 'color' | 'payment' | 'model' | 'style' | 'usage';

export type CardMetadata = Readonly<Record<string, unknown>>;

export interface AgentCardOption {
  readonly id: string;
  /** Can contain colours such as {#0EA5E9}, as can the description. */
  readonly label: string;
  readonly description?: string;
  /** The URL of an image. */
  readonly preview?: string;
  readonly colors?: readonly string[];
  readonly metadata?: CardMetadata;
}

export interface AgentColorField {
  readonly key: string;
  readonly label: string;
  readonly description?: string;
  readonly defaultColor: string;
  readonly allowAlpha: boolean;
}

export interface AgentCard {
  readonly type: AgentCardType;
  readonly id: string;
  readonly question: string;
  readonly options: readonly AgentCardOption[];
  readonly selectionMode: 'single' | 'multiple';
  readonly minSelections?: number;
  readonly maxSelections?: number;
  readonly allowSkip: boolean;
  readonly layout: 'list' | 'grid';
  readonly colorFields?: readonly AgentColorField[];
  readonly metadata?: CardMetadata;
}

export type AgentCardAnswer =
  | {
      readonly type: 'single';
      readonly selected: string;
      readonly label?: string;
      readonly description?: string;
      readonly metadata?: CardMetadata;
    }
  | {
      readonly type: 'multiple';
      readonly selected: readonly string[];
      readonly options: readonly Pick<AgentCardOption, 'id' | 'label' | 'description' | 'metadata'>[];
    }
  /** Colours as `#RRGGBBAA`, by the field's key. */
  | { readonly type: 'color'; readonly values: Readonly<Record<string, string>> }
  | { readonly type: 'skipped'; readonly message: string };

/** The user's choice in a card: the id of an option, or a complete answer. */
export type CardChoice = string | AgentCardAnswer;
