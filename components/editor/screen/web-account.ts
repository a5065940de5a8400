import { onDemand } from '@/components/ui';

export const WebAccount = onDemand(async () => (await import('./WebAccount')).WebAccount);
