import type { HostRow } from '#relay/frames.ts'

export const defaultAssistantKey = 'tovra.assistantDefault'

/** The assistant that the user chose last, else the first that can be reached. */
export const pickDefaultAssistant = (hosts: readonly HostRow[], chosen: string | undefined) =>
  hosts.find(({ device }) => device === chosen) ?? hosts.find(({ online }) => online) ?? hosts[0]

/** How long a computer may be offline before its screens close: most come back. */
export const offlineGraceMs = 12_000

/** Whether a computer's screen may stay; for one that is offline, until when. */
export function hostStanding(
  device: string,
  hosts: readonly HostRow[],
  { now, offlineSince = now }: { now: number; offlineSince?: number },
): 'online' | 'lost' | { offlineSince: number } {
  const host = hosts.find((row) => row.device === device)
  if (host?.online) return 'online'
  return host && now - offlineSince < offlineGraceMs ? { offlineSince } : 'lost'
}
