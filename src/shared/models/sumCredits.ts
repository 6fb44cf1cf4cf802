const parts = 1_000_000

/** Credits come with decimals. They are added up in whole millionths, so that nothing is left over or missing. */
export const sumCredits = (amounts: readonly number[]) =>
  amounts.reduce((sum, amount) => sum + Math.round(amount * parts), 0) / parts
