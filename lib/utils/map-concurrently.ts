/** Runs `work` on up to `limit` items at once. Results are in the order of the items. A failure stops the rest. */
export async function mapConcurrently<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const rest = items.entries();
  let hasFailed = false;
  const takeNext = async () => {
    for (const [index, item] of rest) {
      if (hasFailed) return;
      results[index] = await work(item, index);
    }
  };
  const runs = Array.from({ length: Math.min(limit, items.length) }, () =>
    takeNext().catch((error) => {
      hasFailed = true;
      throw error;
    }),
  );
  await Promise.all(runs);
  return results;
}
