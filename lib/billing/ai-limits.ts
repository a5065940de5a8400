/** How many AI tasks an account may run at once if the service sends no limit. The same for every plan. */
export const getMaxConcurrentAIJobs = (): number => 20;

/** How many images a signed-in user may request at once. The same for every plan. */
export const getMaxBatchSize = (): number => 4;
