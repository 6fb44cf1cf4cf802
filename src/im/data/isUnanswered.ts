import type { Refusal } from '#relay/http/askRelay.ts'

/** Nobody knows whether the relay has done what was asked: a gateway's complaint is as uncertain as silence. */
export const isUnanswered = ({ error, status = 500 }: Partial<Pick<Refusal, 'error' | 'status'>>) =>
  error !== undefined && status >= 500
