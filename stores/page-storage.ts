/** Whether the browser's storage is full, in which pages without a host keep their data. */
import { create } from 'zustand';

export const usePageStorageStore = create<{ readonly isFull: boolean }>(() => ({ isFull: false }));
