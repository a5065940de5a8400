/** Creates the object through which pages reach the host, from the channel table and a transport. */
import type { DesktopBridge } from '@/desktop/shared/bridge';
import { BRIDGE_TABLE } from '@/desktop/shared/channels';
import type { CallOperation, Operation, RequestOperation } from '@/desktop/shared/operations';
import type { PageTransport } from '@/desktop/shell/page/transport.page';

export function createBridge(transport: PageTransport): DesktopBridge {
  const groups = Object.entries(BRIDGE_TABLE).map(([group, operations]) => {
    const functions = Object.entries<Operation>(operations).map(([name, operation]) => [
      name,
      toFunction(operation, transport),
    ]);
    return [group, Object.freeze(Object.fromEntries(functions))];
  });
  // The table defines the functions and the object's type. The compiler can't follow that through `Object.entries`.
  return Object.freeze(Object.fromEntries(groups)) as DesktopBridge;
}

function toFunction(operation: Operation, transport: PageTransport) {
  switch (operation.kind) {
    case 'call':
      return (...args: readonly unknown[]) => transport.call(operation.channel, toMessage(operation, args));
    case 'message':
      return (message: unknown) => transport.send(operation.channel, message);
    case 'event':
      return (listener: (...payload: readonly unknown[]) => void) =>
        transport.on(operation.channel, (payload) => {
          try {
            if (payload === undefined) listener();
            else listener(payload);
          } catch (error) {
            reportError(error); // the other listeners still get the event
          }
        });
    case 'request':
      return (handler: (message: unknown) => unknown) =>
        transport.on(operation.channel, (message) => handleRequest(operation, handler, message, transport));
  }
}

/** Optional arguments that were left out keep their key, with the value undefined. */
function toMessage({ form }: CallOperation, args: readonly unknown[]): unknown {
  if (form === 'none') return undefined;
  if (form === 'as-is') return args[0];
  const fields = form.map((name, i) => (name.startsWith('...') ? args[i] : { [name]: args[i] }));
  return Object.assign({}, ...fields);
}

/** The host waits for a response to every request, so failures are also sent as responses. */
async function handleRequest(
  { resultChannel, failed }: RequestOperation,
  handler: (message: unknown) => unknown,
  message: unknown,
  transport: PageTransport,
): Promise<void> {
  const { id } = message as { readonly id: string }; // every request in the table has an id
  try {
    await transport.call(resultChannel, { id, result: await handler(message) });
  } catch (error) {
    await transport.call(resultChannel, failed(id, error)).catch(reportError);
  }
}
