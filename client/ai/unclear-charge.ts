import { create } from 'zustand';
import { onSessionUserLeave } from '@/stores/session';

/**
 * What an order whose answer was lost may have cost, in hundredths of a credit. Who asks for it again pays nothing more,
 * and has to get as far as the service with a balance that no longer suffices.
 */
export const useUnclearCharge = create<number>()(() => 0);

onSessionUserLeave(() => useUnclearCharge.setState(0));
