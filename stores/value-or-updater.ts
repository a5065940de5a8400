/** The argument of a setter: a new value, or a function that computes it from the current one. */
export type ValueOrUpdater<Value> = Value | ((current: Value) => Value);

/** Stores never contain functions as values, so a function is always an updater. */
export function resolveValue<Value>(next: ValueOrUpdater<Value>, current: Value): Value {
  return next instanceof Function ? next(current) : next;
}
