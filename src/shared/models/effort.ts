export type ModelEffort = 'max' | 'high' | 'medium'

/** The effort that an adaptive model is asked for at each of the user's reasoning levels. */
export const effortForReasoningLevel = (level: string): ModelEffort =>
  level === 'ultra' ? 'max' : level === 'deep' ? 'high' : 'medium'

export const effortForBudget = (thinkingTokens: number): ModelEffort =>
  !Number.isFinite(thinkingTokens) || thinkingTokens < 4096
    ? 'medium'
    : thinkingTokens < 8192
      ? 'high'
      : 'max'
