/**
 * The kinds of operation between pages and host. Each row of the channel table is one of them: plain data that also
 * carries the types for the page's functions and the host's handlers.
 */

/** Has no value at run time: it only adds a type to the data. */
export interface TypeOf<T> {
  readonly type?: T;
}

export function of<T>(): TypeOf<T> {
  return {};
}

/** Matches functions with any arguments. */
type Signature = (...args: never[]) => unknown;

/**
 * How the arguments of a call become its one message: no message, the only argument as it is, or a record with one key
 * for each argument. "...name" stands for an argument whose own keys are added to the record.
 */
type MessageForm = 'none' | 'as-is' | readonly string[];

type FieldNames<Args extends readonly unknown[]> = { readonly [I in keyof Args]-?: string };

/** A call from a page to the host, with a response. */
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

/** A message from a page to the host, without a response. Sending it never fails. */
export interface MessageOperation<Channel extends string = string, Message = unknown> {
  readonly kind: 'message';
  readonly channel: Channel;
  readonly message: TypeOf<Message>;
}

/** An event that the host sends to pages. */
export interface EventOperation<Channel extends string = string, Payload = unknown> {
  readonly kind: 'event';
  readonly channel: Channel;
  readonly payload: TypeOf<Payload>;
}

/** A request from the host to a page. The response, `{ id, result }`, is sent back as a call on a separate channel. */
export interface RequestOperation<
  Channel extends string = string,
  ResultChannel extends string = string,
  Handler extends Signature = Signature,
  Response = unknown,
> {
  readonly kind: 'request';
  readonly channel: Channel;
  readonly resultChannel: ResultChannel;
  readonly handler: TypeOf<Handler>;
  /** Creates the response to the host when the page's handler has failed. */
  readonly failed: (id: string, error: unknown) => Response;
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
  Response,
>(
  channel: Channel,
  resultChannel: ResultChannel,
  handler: TypeOf<Handler>,
  failed: (id: string, error: unknown) => Response,
): RequestOperation<Channel, ResultChannel, Handler, Response> {
  return { kind: 'request', channel, resultChannel, handler, failed };
}

// ------------------------------------------------------------------ functions for pages

export type Unsubscribe = () => void;

type Listener<Payload> = [Payload] extends [undefined] ? () => void : (payload: Payload) => void;

type Awaitable<T> = T | Promise<T>;

/** The type of the function that a page calls for an operation. */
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

// ------------------------------------------------------------------ messages

type Index<List extends readonly unknown[]> = Extract<keyof List, `${number}`>;

type NamedFields<Args extends readonly unknown[], Fields extends readonly string[]> = {
  readonly [I in Index<Fields> as Fields[I] extends `...${string}` ? never : Fields[I]]: Args[I & keyof Args];
};

type SpreadFields<Args extends readonly unknown[], Fields extends readonly string[]> = {
  [I in Index<Fields>]: Fields[I] extends `...${string}` ? NonNullable<Args[I & keyof Args]> : never;
}[Index<Fields>];

type Flat<T> = { readonly [K in keyof T]: T[K] };

/** The type of the message for a call's arguments. */
export type CallMessage<Args extends readonly unknown[], Form extends MessageForm> = Form extends readonly string[]
  ? Flat<NamedFields<Args, Form> & ([SpreadFields<Args, Form>] extends [never] ? unknown : SpreadFields<Args, Form>)>
  : Form extends 'as-is'
    ? Args[0]
    : undefined;
