/** The questions that the agent asks, and what the user answers. */

export type AgentCardType = 'question' | 'color' | 'payment' | 'model' | 'style' | 'usage';

export type CardMetadata = Readonly<Record<string, unknown>>;

export interface AgentCardOption {
  readonly id: string;
  /** May hold colours such as {#0EA5E9}, as may the description. */
  readonly label: string;
  readonly description?: string;
  /** An image address. */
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

/** What a card's view gives: an option's id, or the whole answer. */
export type CardChoice = string | AgentCardAnswer;
