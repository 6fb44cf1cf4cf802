import type { Computer } from '#relay/hosts/computerOf.ts'
import { isNumberBetween, isRecord, readRows } from '#shared/records.ts'

/** A server that runs on the computer, such as that of a page which is being built. */
export interface DevServer {
  port: number
  url: string
}

function readServer(row: unknown): DevServer | undefined {
  const { port, url } = isRecord(row) ? row : {}
  if (!Number.isInteger(port) || !isNumberBetween(port, 1, 65_535)) return undefined
  return { port, url: typeof url === 'string' ? url : '' }
}

/** None, where the computer doesn't tell. */
export async function detectDevServers(computer: Pick<Computer, 'command'>): Promise<DevServer[]> {
  const reply = await computer.command('preview.detect').catch(() => undefined)
  const servers = readRows(isRecord(reply) && reply.servers, readServer)
  return servers.filter(({ port }, at) => servers.findIndex((other) => other.port === port) === at)
}
