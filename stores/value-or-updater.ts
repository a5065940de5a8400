/** What a setter takes that can also change the value it finds. */
export type ValueOrUpdater<Value> = Value | ((current: Value) => Value);

/** The values kept in stores are records, lists, numbers and texts, never functions. */
export function resolveValue<Value>(next: ValueOrUpdater<Value>, current: Value): Value {
  return next instanceof Function ? next(current) : next;
}
