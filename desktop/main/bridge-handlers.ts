/** The host's typed end of the bridge. Channel names and types come from the table that pages also use. */
import type { BridgeCalls, BridgeEvents, BridgeMessages } from '@/desktop/shared/bridge';
import type { Messaging, Sender, ShellPage, Unsubscribe } from '@/desktop/shell/types';
import { isDiskFull } from './store/disk-reserve';

export type CallChannel = keyof BridgeCalls;

type Message<Channel extends CallChannel> = BridgeCalls[Channel]['message'];
type CallResponse<Channel extends CallChannel> = BridgeCalls[Channel]['response'];

export type CallHandler<Channel extends CallChannel> = (
  message: Message<Channel>,
  sender: Sender,
) => CallResponse<Channel> | Promise<CallResponse<Channel>>;

/** Converts what a page sent to the channel's message. If it throws, the page's call rejects. */
export type ParseMessage<Channel extends CallChannel> = (message: unknown) => Message<Channel>;

/** Shown to users. The messages of the system and the database don't say what to do. */
const DISK_FULL = 'The disk is full. Free up some space, then try again.';

export interface HostBridge {
  /** If the handler throws, the page's promise rejects with exactly that message, unless the disk is full. */
  handle<Channel extends CallChannel>(
    channel: Channel,
    handler: CallHandler<Channel>,
    parse?: ParseMessage<Channel>,
  ): Unsubscribe;
  /** Receives one-way messages, which arrive unchecked. */
  listen(channel: keyof BridgeMessages, listener: (message: unknown, sender: Sender) => void): Unsubscribe;
}

/** Errors thrown by handlers are also passed to `onFailure`. */
export function createHostBridge(messaging: Messaging, onFailure: (error: unknown) => void = () => {}): HostBridge {
  return {
    handle: <Channel extends CallChannel>(
      channel: Channel,
      handler: CallHandler<Channel>,
      // Only our own pages can send messages, and they are compiled against the same table.
      parse: ParseMessage<Channel> = (message) => message as Message<Channel>,
    ) =>
      messaging.handle(channel, async (sender, message) => {
        try {
          return await handler(parse(message), sender);
        } catch (error) {
          onFailure(error);
          throw isDiskFull(error) ? new Error(DISK_FULL) : error;
        }
      }),
    listen: (channel, listener) => messaging.listen(channel, (sender, message) => listener(message, sender)),
  };
}

/** Sends an event or a request. Throws when the page is gone. */
export function sendToPage<Channel extends keyof BridgeEvents>(
  page: Pick<ShellPage, 'send'>,
  channel: Channel,
  ...payload: [BridgeEvents[Channel]] extends [undefined] ? [] : [payload: BridgeEvents[Channel]]
): void {
  page.send(channel, payload[0]);
}
