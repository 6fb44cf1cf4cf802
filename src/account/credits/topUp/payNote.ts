/** What became of a payment, translated. */
export interface PayNote {
  text: string
  /** Whether it went well; absent while that is open. */
  ok?: boolean
  /** An answer is awaited. */
  waits?: boolean
}

export const failure = (error: unknown): PayNote => ({
  text: error instanceof Error ? error.message : String(error),
  ok: false,
})
