export const callSaveBackoffMs = [2000, 5000, 15_000, 30_000, 60_000]

/** How long to wait after so many tries. */
export const retryDelay = (tries: number) => callSaveBackoffMs[Math.min(tries, callSaveBackoffMs.length) - 1]!
