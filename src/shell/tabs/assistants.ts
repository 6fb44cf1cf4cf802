import type { HostRow } from '#relay/socket/frames.ts'

export const defaultAssistantKey = 'tovra.assistantDefault'

/** The assistant that was open last, even while its computer is off, else the first that can be reached. */
export const pickDefaultAssistant = (hosts: readonly HostRow[], last: string | undefined) =>
  hosts.find(({ device }) => device === last) ?? hosts.find(({ online }) => online) ?? hosts[0]
