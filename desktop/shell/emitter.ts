// A typed event emitter for this folder. Listeners run synchronously, in the order of their registration.
import type { Unsubscribe } from './types';

type Listeners<Events> = { [Name in keyof Events]: (...args: never[]) => void };

interface Registration<Listener> {
  readonly listener: Listener;
  readonly isForOneEvent: boolean;
}

export class Emitter<Events extends Listeners<Events>> {
  readonly #registrations = new Map<keyof Events, Set<Registration<Events[keyof Events]>>>();

  on<Name extends keyof Events>(event: Name, listener: Events[Name]): Unsubscribe {
    return this.#register(event, { listener, isForOneEvent: false });
  }

  once<Name extends keyof Events>(event: Name, listener: Events[Name]): Unsubscribe {
    return this.#register(event, { listener, isForOneEvent: true });
  }

  emit<Name extends keyof Events>(event: Name, ...args: Parameters<Events[Name]>): void {
    const registrations = this.#registrations.get(event) ?? new Set();
    for (const registration of [...registrations]) {
      if (registration.isForOneEvent) registrations.delete(registration);
      Reflect.apply(registration.listener, undefined, args);
    }
  }

  has(event: keyof Events): boolean {
    return (this.#registrations.get(event)?.size ?? 0) > 0;
  }

  #register(event: keyof Events, registration: Registration<Events[keyof Events]>): Unsubscribe {
    const registrations = this.#registrations.get(event) ?? new Set();
    this.#registrations.set(event, registrations.add(registration));
    return () => {
      registrations.delete(registration);
    };
  }
}
