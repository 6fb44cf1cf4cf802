import { isVersionNewer } from '#shared/hosts/versions.ts'

/** Whether a computer finishes a turn that nobody follows any more; older ones have to be told to end it. */
export const turnsGoOn = (version: string | undefined) =>
  version?.split('.').every((part) => /^\s*\d/.test(part)) === true && !isVersionNewer('0.9.8', version)
