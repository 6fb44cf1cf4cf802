import type { Computer } from '../../../computer/computer.ts'

const lastPlainVersion = [3, 0, 2]

/** Later computers keep one record for each call, and take the messages of calls in. */
export function keepsOneRecord({ version, isCloud }: Pick<Computer, 'version' | 'isCloud'>) {
  const parts = version.split('.').map(Number)
  const differing = lastPlainVersion.findIndex((part, i) => part !== parts[i])
  return isCloud || (differing >= 0 && parts[differing]! > lastPlainVersion[differing]!)
}

/** What such a computer says of itself. */
export const callFlags = {
  callDelivery: 1,
  callBriefing: 1,
  codeCalls: 1,
  assistantCalls: 1,
}
