/**
 * The kinds of operation that pages and host share. Each row of the channel table is one of them: plain
 * data with its types beside it, from which the page's functions and the host's handlers get theirs.
 */

/** Holds no value: it carries a type along with the data. */
export interface TypeOf<T> {
  readonly type?: T;
}

export function of<T>(): TypeOf<T> {
  return {};
}

/** Every function fits, since nothing is known of its arguments. */
type Signature = (...args: never[]) => unknown;

/**
 * How a call's arguments become its one message: not at all, the only argument as it is, or a record with one key for
 * each argument. "...name" stands for an argument whose own keys go into the record.
 */
type MessageForm = 'none' | 'as-is' | readonly string[];

type FieldNames<Args extends readonly unknown[]> = { readonly [I in keyof Args]-?: string };

/** Request and answer. */
export interface CallOperation<
  Channel extends string = string,
  Call extends Signature = Signature,
  Form extends MessageForm = MessageForm,
> {
  readonly kind: 'call';
  readonly channel: Channel;
  readonly form: Form;
  readonly signature: TypeOf<Call>;
}

/** Sent, never answered, never fails. */
export interface MessageOperation<Channel extends string = string, Message = unknown> {
  readonly kind: 'message';
  readonly channel: Channel;
  readonly message: TypeOf<Message>;
}

/** The host tells, pages listen. */
export interface EventOperation<Channel extends string = string, Payload = unknown> {
  readonly kind: 'event';
  readonly channel: Channel;
  readonly payload: TypeOf<Payload>;
}

/** The host asks a page. The answer, `{ id, result }`, goes back as a call on a channel of its own. */
export interface RequestOperation<
  Channel extends string = string,
  ResultChannel extends string = string,
  Handler extends Signature = Signature,
  Answer = unknown,
> {
  readonly kind: 'request';
  readonly channel: Channel;
  readonly resultChannel: ResultChannel;
  readonly handler: TypeOf<Handler>;
  /** What the host is told when the page's handler failed. */
  readonly failed: (id: string, error: unknown) => Answer;
}

export type Operation = CallOperation | MessageOperation | EventOperation | RequestOperation;

export function call<const Channel extends string, Call extends () => unknown>(
  channel: Channel,
  signature: TypeOf<Call>,
): CallOperation<Channel, Call, 'none'>;
export function call<
  const Channel extends string,
  Call extends Signature,
  const Form extends 'as-is' | (readonly string[] & FieldNames<Parameters<Call>>),
>(channel: Channel, signature: TypeOf<Call>, form: Form): CallOperation<Channel, Call, Form>;
export function call(channel: string, signature: TypeOf<Signature>, form: MessageForm = 'none'): CallOperation {
  return { kind: 'call', channel, form, signature };
}

export function message<const Channel extends string, Message>(
  channel: Channel,
  type: TypeOf<Message>,
): MessageOperation<Channel, Message> {
  return { kind: 'message', channel, message: type };
}

export function event<const Channel extends string, Payload>(
  channel: Channel,
  payload: TypeOf<Payload>,
): EventOperation<Channel, Payload> {
  return { kind: 'event', channel, payload };
}

export function request<
  const Channel extends string,
  const ResultChannel extends string,
  Handler extends Signature,
  Answer,
>(
  channel: Channel,
  resultChannel: ResultChannel,
  handler: TypeOf<Handler>,
  failed: (id: string, error: unknown) => Answer,
): RequestOperation<Channel, ResultChannel, Handler, Answer> {
  return { kind: 'request', channel, resultChannel, handler, failed };
}

// ------------------------------------------------------------------ what pages see

export type Unsubscribe = () => void;

type Listener<Payload> = [Payload] extends [undefined] ? () => void : (payload: Payload) => void;

type Awaitable<T> = T | Promise<T>;

/** The function that a page calls for an operation. */
export type OperationFunction<Op> =
  Op extends CallOperation<string, infer Call, MessageForm>
    ? (...args: Parameters<Call>) => Promise<ReturnType<Call>>
    : Op extends MessageOperation<string, infer Message>
      ? (message: Message) => void
      : Op extends EventOperation<string, infer Payload>
        ? (listener: Listener<Payload>) => Unsubscribe
        : Op extends RequestOperation<string, string, infer Handler, unknown>
          ? (handler: (...args: Parameters<Handler>) => Awaitable<ReturnType<Handler>>) => Unsubscribe
          : never;

// ------------------------------------------------------------------ what travels

type Index<List extends readonly unknown[]> = Extract<keyof List, `${number}`>;

type NamedFields<Args extends readonly unknown[], Fields extends readonly string[]> = {
  readonly [I in Index<Fields> as Fields[I] extends `...${string}` ? never : Fields[I]]: Args[I & keyof Args];
};

type SpreadFields<Args extends readonly unknown[], Fields extends readonly string[]> = {
  [I in Index<Fields>]: Fields[I] extends `...${string}` ? NonNullable<Args[I & keyof Args]> : never;
}[Index<Fields>];

type Flat<T> = { readonly [K in keyof T]: T[K] };

/** The one message that a call's arguments become. */
export type CallMessage<Args extends readonly unknown[], Form extends MessageForm> = Form extends readonly string[]
  ? Flat<NamedFields<Args, Form> & ([SpreadFields<Args, Form>] extends [never] ? unknown : SpreadFields<Args, Form>)>
  : Form extends 'as-is'
    ? Args[0]
    : undefined;
