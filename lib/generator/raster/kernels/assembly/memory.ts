// Images lie above everything that the module itself needs. The page's side decides where.

/** The first address that is free for images. */
export function getFreeAddress(): usize {
  return (heap.alloc(16) + 31) & ~15;
}
