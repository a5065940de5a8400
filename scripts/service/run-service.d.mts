import type { Service, StartOptions } from '../../service/index.ts';

export function runService(options: StartOptions): Promise<Service>;
