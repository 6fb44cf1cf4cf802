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
  (answer.status === undefined || answer.status === 408 || answer.status >= 500)
