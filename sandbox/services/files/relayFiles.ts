import { createHash, randomUUID } from 'node:crypto'
import { getMimeType } from 'hono/utils/mime'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

const ticketMs = 10 * 60_000

export interface RelayFile {
  id: string
  name: string
  bytes: Buffer
  sha256: string
  mediaType: string
  isExpired: boolean
}

/** The files that were sent to the relay: pictures, videos, voice and all else that messages name by an id. */
export class RelayFiles {
  /** Off for a relay of the time before files came in chunks. */
  takesChunks = true
  readonly #files = new Map<string, RelayFile>()
  /** Addresses that open one file without a sign-in, for players that send no token. */
  readonly #tickets = new Map<string, { id: string; expiresAt: number }>()

  constructor(private readonly world: World) {}

  keep(name: string, bytes: Buffer, mediaType = '', id = `f-${randomUUID()}`) {
    const file: RelayFile = {
      id,
      name,
      bytes,
      sha256: createHash('sha256').update(bytes).digest('hex'),
      mediaType: mediaType || (getMimeType(name) ?? 'application/octet-stream'),
      isExpired: false,
    }
    this.#files.set(file.id, file)
    return file
  }

  find(id: string) {
    return this.#files.get(id)
  }

  issueTicket(id: string) {
    const ticket = randomUUID()
    const expiresAt = this.world.clock.now() + ticketMs
    this.#tickets.set(ticket, { id, expiresAt })
    return { url: `/app/im/file/${encodeURIComponent(id)}?ticket=${ticket}`, expiresAt }
  }

  isOpenedBy(ticket: string | undefined, id: string) {
    const issued = this.#tickets.get(ticket ?? '')
    return issued?.id === id && this.world.clock.now() < issued.expiresAt
  }
}

export const relayFilesOf = stateOf((world: World) => new RelayFiles(world))
