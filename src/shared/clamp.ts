/** The nearest number from least to most; the least where there is no room between them. */
export const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))
