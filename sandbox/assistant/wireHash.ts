/** The 11 characters by which a phone and its computer see that they hold the same value. */
export function wireHash(value: unknown) {
  const json = JSON.stringify(value ?? null)
  let low = 0xdeadbeef
  let high = 0x41c6ce57
  for (let i = 0; i < json.length; i++) {
    const unit = json.charCodeAt(i)
    low = Math.imul(low ^ unit, 2654435761)
    high = Math.imul(high ^ unit, 1597334677)
  }
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909)
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909)
  return ((high & 0x1fffff) * 2 ** 32 + (low >>> 0)).toString(36).padStart(11, '0')
}
