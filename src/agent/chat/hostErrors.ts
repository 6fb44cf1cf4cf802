import { errorMessage } from '#relay/errors.ts'

/** Whether an older computer didn't know what was asked of it. */
export const isUnknownMethodError = (error: unknown) =>
  /^unknown method(?:\s*[:：].*)?$/is.test(errorMessage(error).trim())
