/** Whether the browser's storage, where pages without a host keep their data, is full. */
import { create } from 'zustand';

export const usePageStorageStore = create<{ readonly isFull: boolean }>(() => ({ isFull: false }));
