import type { HostRow } from '#relay/socket/frames.ts'

export const defaultAssistantKey = 'tovra.assistantDefault'

/** The assistant that the user chose last, else the first that can be reached. */
export const pickDefaultAssistant = (hosts: readonly HostRow[], chosen: string | undefined) =>
  hosts.find(({ device }) => device === chosen) ?? hosts.find(({ online }) => online) ?? hosts[0]
