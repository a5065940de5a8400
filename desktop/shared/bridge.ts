/** Types derived from the channel table: the object that pages call, and the messages between pages and host. */
import type { BRIDGE_TABLE } from './channels';
import type {
  CallMessage,
  CallOperation,
  EventOperation,
  MessageOperation,
  OperationFunction,
  RequestOperation,
} from './operations';

type Table = typeof BRIDGE_TABLE;

/** The object through which pages use the host. */
export type DesktopBridge = {
  readonly [Group in keyof Table]: {
    readonly [Name in keyof Table[Group]]: OperationFunction<Table[Group][Name]>;
  };
};

type TableOperation = { [Group in keyof Table]: Table[Group][keyof Table[Group]] }[keyof Table];

type Exchange<Message, Response> = { readonly message: Message; readonly response: Response };

type ExchangeOf<Op> =
  Op extends CallOperation<string, infer Call, infer Form>
    ? Exchange<CallMessage<Parameters<Call>, Form>, ReturnType<Call>>
    : never;

type ResponseOf<Op> = Op extends RequestOperation<string, string, infer _, infer Response> ? Response : never;

type PayloadOf<Op> =
  Op extends EventOperation<string, infer Payload>
    ? Payload
    : Op extends RequestOperation<string, string, infer Handler, unknown>
      ? Parameters<Handler>[0]
      : never;

type MessageOf<Op> = Op extends MessageOperation<string, infer Message> ? Message : never;

type Requests = Extract<TableOperation, { kind: 'request' }>;

/**
 * Channels for calls with a response from the host, including those with which pages respond to the host's requests.
 */
export type BridgeCalls = {
  readonly [Op in Extract<TableOperation, { kind: 'call' }> as Op['channel']]: ExchangeOf<Op>;
} & {
  readonly [Op in Requests as Op['resultChannel']]: Exchange<ResponseOf<Op>, void>;
};

/** Channels for messages from pages that get no response. */
export type BridgeMessages = {
  readonly [Op in Extract<TableOperation, { kind: 'message' }> as Op['channel']]: MessageOf<Op>;
};

/** Channels for messages from the host to pages: events, and requests to which pages respond. */
export type BridgeEvents = {
  readonly [Op in Extract<TableOperation, { kind: 'event' }> | Requests as Op['channel']]: PayloadOf<Op>;
};
