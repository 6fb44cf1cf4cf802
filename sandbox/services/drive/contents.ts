import { createHash, randomUUID } from 'node:crypto'
import { getMimeType } from 'hono/utils/mime'
import { corridor } from '../../computer/corridor.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

const ticketMs = 10 * 60_000
const zeros = Buffer.alloc(1 << 20)

/** What a file holds. Files that are the same share it. It is made when somebody first asks how long it is. */
export class Content {
  #bytes: Buffer | undefined
  #sha256: string | undefined

  constructor(
    private readonly make: () => Buffer,
    /** So many zeros follow, which take no memory. */
    private readonly padding = 0,
  ) {}

  get bytes() {
    this.#bytes ??= this.make()
    return this.#bytes
  }

  get size() {
    return this.bytes.length + this.padding
  }

  isThat(size: number, sha256: string) {
    if (this.padding > 0 || this.size !== size) return false
    this.#sha256 ??= createHash('sha256').update(this.bytes).digest('hex')
    return this.#sha256 === sha256
  }

  stream() {
    let left = this.padding
    let next: Buffer | undefined = this.bytes
    return new ReadableStream<Uint8Array>({
      pull(controller) {
        if (next?.length) controller.enqueue(new Uint8Array(next))
        const piece = zeros.subarray(0, Math.min(left, zeros.length))
        next = piece.length > 0 ? piece : undefined
        left -= piece.length
        if (!next) controller.close()
      },
    })
  }
}

/** A video that plays for a few seconds and is as long as any film, for players skip its last part. */
export function longVideo(size: number) {
  const padding = size - corridor.length - 8
  const head = Buffer.alloc(8)
  head.writeUInt32BE(padding + 8)
  head.write('free', 4)
  return new Content(() => Buffer.concat([corridor, head]), padding)
}

/** All that the drives of a sandbox hold, with the addresses that open something for a while without a sign-in. */
class Contents {
  readonly #known = new Set<Content>()
  readonly #tickets = new Map<string, { content: Content; name: string; expiresAt: number }>()

  constructor(private readonly world: World) {}

  keep = (content: Content) => {
    this.#known.add(content)
    return content
  }

  find(size: number, sha256: string) {
    return [...this.#known].find((content) => content.isThat(size, sha256))
  }

  issueTicket(name: string, content: Content) {
    const ticket = randomUUID()
    this.#tickets.set(ticket, { content, name, expiresAt: this.world.clock.now() + ticketMs })
    return `/app/drive/signed/${ticket}`
  }

  /** What a ticket opens; nothing once its time is over. */
  opened(ticket: string) {
    const issued = this.#tickets.get(ticket)
    return issued && this.world.clock.now() < issued.expiresAt ? issued : undefined
  }
}

export const contentsOf = stateOf((world: World) => new Contents(world))

export const mediaTypeOf = (name: string) => getMimeType(name) ?? 'application/octet-stream'
