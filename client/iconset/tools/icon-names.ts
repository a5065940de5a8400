/** Icon names are unique within a set, regardless of case. */
import { readPlan } from '../generation-plan';
import { IconSetProblem } from '../problem';
import { getCellName, getIconSetCollectionId, type IconSetSheet, isBaseSheet, isCellDeleted } from '../sheets';

const toKey = (name: string) => name.trim().toLowerCase();

/** Returns each name that occurs more than once, as spelled at its second occurrence. */
export function findRepeatedNames(names: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  return names.filter((name) => {
    const count = (counts.get(toKey(name)) ?? 0) + 1;
    counts.set(toKey(name), count);
    return count === 2;
  });
}

/** Makes `names` unique among themselves and among `taken`, by adding numbers. */
export function makeNamesUnique(names: readonly string[], taken: readonly string[]): string[] {
  const known = new Set(taken.map(toKey));
  return names.map((name) => {
    let free = name;
    for (let number = 2; known.has(toKey(free)); number++) free = `${name.slice(0, 40)} ${number}`;
    known.add(toKey(free));
    return free;
  });
}

/** The sheets that the caller has loaded, and their user. */
export interface LoadedSheets {
  readonly sheets: readonly IconSetSheet[];
  readonly userId: string | null;
}

/** Throws when another icon of the set, even one that is still to be made, has the name of the cell in `sheet`. */
export function assertNameIsFree(sheet: IconSetSheet, index: number, { sheets, userId }: LoadedSheets): void {
  const name = getCellName(sheet, index);
  const others = sheets.filter(isBaseSheet).flatMap((base) =>
    base.generationMeta.iconSet.icons.flatMap((_, place) => {
      const isItself = base.id === sheet.id && place === index;
      return isItself || isCellDeleted(base, place) ? [] : getCellName(base, place);
    }),
  );
  const plan = userId ? readPlan(userId) : null;
  const plannedNames = plan?.id === getIconSetCollectionId(sheet) ? plan.spec.icons.slice(plan.offset) : [];
  if ([...others, ...plannedNames].some((other) => toKey(other) === toKey(name))) {
    throw new IconSetProblem('nameTaken', [name]);
  }
}
