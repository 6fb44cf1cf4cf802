const nothing = '—'

const rounded = (value: number, decimals: number) => String(Number(value.toFixed(decimals)))

/** Hours as people read them. */
export const formatQuantity = (value: unknown) =>
  Number.isFinite(value) ? rounded(Number(value), 4) : nothing

/** The hours that make a day of work or leave; a whole day unless a sound number is given. */
export function hoursPerDay(value: unknown): number {
  const hours = typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : 0
  return hours > 0 && hours <= 168 ? hours : 24
}

export const hoursToDays = (hours: unknown, perDay: unknown = 24) =>
  Number.isFinite(hours) ? rounded(Number(hours) / hoursPerDay(perDay), 2) : nothing
