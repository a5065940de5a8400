// Images are stored above the memory that the module itself needs. The JavaScript side decides where.

export function getFreeAddress(): usize {
  return (heap.alloc(16) + 31) & ~15;
}
