import type { ServiceHandles } from '../handles';
import { type Call, OK, readJsonOnly } from '../server/call';
import { badRequest, notFound } from '../server/refusal';
import { open, type Route } from '../server/routes';

/** Offers the test handles to other processes. */
export const createHandleRoute = (handles: ServiceHandles): Route =>
  open('POST', '/test/:name', async (call: Call) => {
    const options = readJsonOnly(call).all;
    const name = call.params.name ?? '';
    if (!Object.hasOwn(handles, name)) throw notFound('There is no such handle.');
    // The options aren't validated, because only developers and tests call these. They get errors as the response.
    const handle = handles[name as keyof ServiceHandles] as (options: unknown) => unknown;
    try {
      return (await handle(options)) ?? OK;
    } catch (error) {
      throw badRequest(String(error));
    }
  });
