/** Whether the browser has no room left for what a page without a host would keep. */
import { create } from 'zustand';

export const usePageStorageStore = create<{ readonly isFull: boolean }>(() => ({ isFull: false }));
