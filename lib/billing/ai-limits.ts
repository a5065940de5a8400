/** How many AI tasks an account may have running at once, where the service doesn't say. The same for every plan. */
export const getMaxConcurrentAIJobs = (): number => 20;

/** How many images a signed-in user may ask for at once. The same for every plan. */
export const getMaxBatchSize = (): number => 4;
