import type { ServiceHandles } from '../handles';
import { type Call, OK, readJsonOnly } from '../server/call';
import { badRequest, notFound } from '../server/refusal';
import { open, type Route } from '../server/routes';

/** The test handles for those outside the process. */
export const createHandleRoute = (handles: ServiceHandles): Route =>
  open('POST', '/test/:name', async (call: Call) => {
    const options = readJsonOnly(call).all;
    const name = call.places.name ?? '';
    if (!Object.hasOwn(handles, name)) throw notFound('There is no such handle.');
    // Developers and tests call these with what the handle's type asks for; a mistake is told to them.
    const handle = handles[name as keyof ServiceHandles] as (options: unknown) => unknown;
    try {
      return (await handle(options)) ?? OK;
    } catch (error) {
      throw badRequest(String(error));
    }
  });
