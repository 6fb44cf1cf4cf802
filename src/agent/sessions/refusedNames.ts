import { perSignIn } from '#relay/http/perSignIn.ts'

/** New names that a computer refused after their sheet was closed, by computer and conversation. */
export const refusedNamesFor = perSignIn(() => new Map<string, string>())
