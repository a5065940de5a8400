import { create } from 'zustand';

interface FileWork {
  /** The number of files being opened or saved, which takes a moment with large images. */
  readonly running: number;
  /** Only for screen readers: other users see the save dialog close. */
  readonly message: string;
}

export const useFileWork = create<FileWork>(() => ({ running: 0, message: '' }));

export async function showFileWork(work: Promise<void>): Promise<void> {
  const count = (change: number) => useFileWork.setState(({ running }) => ({ running: running + change }));
  useFileWork.setState({ message: '' });
  count(1);
  try {
    await work;
  } finally {
    count(-1);
  }
}
