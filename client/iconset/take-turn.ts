/**
 * Lets one tab at a time do something, as long as it lives. Gives what ends the turn, or null while another tab has it.
 * Where site data are blocked there are no such locks: then tabs know nothing of each other, and go on.
 */
export function takeTurn(name: string): Promise<(() => void) | null> {
  return new Promise((resolve) => {
    const hold = (lock: Lock | null) => (lock ? new Promise<void>((end) => resolve(end)) : resolve(null));
    const ask = async () => navigator.locks.request(name, { ifAvailable: true }, hold);
    ask().catch(() => resolve(() => {}));
  });
}
