import { create } from 'zustand';

/** The number of files being opened or saved, which takes a moment with large images. */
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
