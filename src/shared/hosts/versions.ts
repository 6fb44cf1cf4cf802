import { isRecord } from '../records.ts'

/** True only when version a is strictly newer: "3.0.10" than "3.0.9", but "3.0.0" not than "3.0". */
export function isVersionNewer(a: string, b: string): boolean {
  const ours = numbersOf(a)
  const theirs = numbersOf(b)
  for (let at = 0; at < Math.max(ours.length, theirs.length); at++) {
    const [x, y] = [ours[at] ?? 0, theirs[at] ?? 0]
    if (x !== y) return x > y
  }
  return false
}

const numbersOf = (version: string) => version.split('.').map((part) => Number.parseInt(part, 10) || 0)

/**
 * Methods that only some computers answer: those with a newer version than the one named here, and those that
 * announce the flag in their reply to `system.info`.
 */
const hostVersionGates = {
  'call.briefing': { version: '3.0.2', flag: 'callBriefing' },
  'sessions.rename': { version: '3.0.4', flag: 'sessionRename' },
  'sessions.delta': { version: '3.0.5', flag: 'sessionsDelta' },
  'media.preview': { version: '3.0.6', flag: 'mediaPreview' },
} as const

const passesGate = (method: keyof typeof hostVersionGates) => (version: unknown) =>
  typeof version === 'string' &&
  version.trim() !== '' &&
  isVersionNewer(version.trim(), hostVersionGates[method].version)

export const hostSupportsCallBriefing = passesGate('call.briefing')
export const hostSupportsSessionRename = passesGate('sessions.rename')
export const hostSupportsSessionsDelta = passesGate('sessions.delta')
export const hostSupportsMediaPreview = passesGate('media.preview')

const isNewerThan =
  (last: string) =>
  (version = '') =>
    isVersionNewer(version, last)

/** Writes the persona of another computer's AI colleague. */
export const hostWritesPersonas = isNewerThan('1.7.4')
/** Takes and gives raw bytes. */
export const hostTakesBytes = isNewerThan('1.5.6')
/** Keeps one record for each call, which can be changed. */
export const hostTakesRecordChanges = isNewerThan('3.0.2')

const announces = (flag: string) => (reply: unknown) => isRecord(reply) && reply[flag] === 1

export const supportsCallBriefing = announces(hostVersionGates['call.briefing'].flag)
export const supportsSessionRename = announces(hostVersionGates['sessions.rename'].flag)
export const supportsSessionsDelta = announces(hostVersionGates['sessions.delta'].flag)
export const supportsMediaPreview = announces(hostVersionGates['media.preview'].flag)

/** Voice calls with the coding sessions of a computer. */
export const supportsCodeCalls = announces('codeCalls')
/** Voice calls with the assistant of a computer. */
export const supportsAssistantCalls = announces('assistantCalls')
/** Voice calls at all, for an assistant in the cloud. */
export const supportsCloudCalls = announces('cloudCalls')
