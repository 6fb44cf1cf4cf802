export interface ContextUsage {
  used: number
  limit: number
  left: number
  /** Whole percents, at most 100. */
  share: number
}

/** How much of what a model can read at once is taken; nothing for a model that doesn't tell its limit. */
export function contextUsage(used: number, limit = 0): ContextUsage | undefined {
  if (limit <= 0) return undefined
  return {
    used,
    limit,
    left: Math.max(0, limit - used),
    share: Math.min(100, Math.round((used / limit) * 100)),
  }
}
