interface Answer {
  ok?: unknown
  status?: number | undefined
}

/**
 * Nobody knows whether the relay has acted: no answer came, or only word of some trouble behind it. Where nothing was
 * asked, as after a sign-out, nothing is uncertain.
 */
export const isUncertain = (answer: Answer | undefined) =>
  answer !== undefined &&
  !answer.ok &&
  (answer.status === undefined || [408, 425].includes(answer.status) || answer.status >= 500)

/** It may go better later, also because the sign-in is being renewed or the relay wants a rest. */
export const isPassing = (answer: Answer) =>
  isUncertain(answer) || answer.status === 401 || answer.status === 429
