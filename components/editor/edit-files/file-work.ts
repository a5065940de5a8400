import { create } from 'zustand';

/** How many files the editor is opening or saving: with a large picture, that takes a moment. */
export const useFileWork = create<{ readonly running: number }>(() => ({ running: 0 }));

export async function showFileWork(work: Promise<void>): Promise<void> {
  const count = (change: number) => useFileWork.setState(({ running }) => ({ running: running + change }));
  count(1);
  try {
    await work;
  } finally {
    count(-1);
  }
}
