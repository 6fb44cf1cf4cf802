import type { SignedIn } from '#relay/http/SignedIn.ts'
import { atMost } from '#shared/atMost.ts'
import { Store } from '#shared/Store.ts'
import { drivePaths, signedAddress } from './drivePaths.ts'
import type { DriveFile } from './records.ts'

const requestsAtATime = 4

/** The small pictures of a drive's files, by the files' ids. */
export class DriveThumbnails extends Store<{ urls: Readonly<Record<string, string>> }> {
  readonly #asked = new Set<string>()
  readonly #broken = new Set<string>()
  readonly #inTurn = atMost(requestsAtATime)

  constructor(
    private readonly signIn: Pick<SignedIn, 'ask' | 'ctl'>,
    private readonly conv: string | undefined,
  ) {
    super({ urls: {} })
  }

  /** Asks for those that aren't here yet; whatever goes wrong, the file has its coloured tile. */
  want(files: readonly DriveFile[]) {
    for (const { id, image } of files) {
      if (!image || this.#asked.has(id)) continue
      this.#asked.add(id)
      void this.#inTurn(() => this.#load(id))
    }
  }

  /** An address works for a while only, and a picture may come into sight later: it gets one more. */
  renew = (id: string) => {
    const { [id]: _, ...urls } = this.snapshot().urls
    this.change({ urls })
    if (this.#broken.has(id)) return
    this.#broken.add(id)
    void this.#inTurn(() => this.#load(id))
  }

  async #load(id: string) {
    const { ask, ctl } = this.signIn
    const answer = await ask('GET', `${drivePaths(this.conv).file(id)}/url?thumb=1`, { as: 'oa' })
    const url = signedAddress(answer?.ok?.url, ctl.httpAuth()?.base)
    if (url) this.change({ urls: { ...this.snapshot().urls, [id]: url } })
    else if (!answer?.ok) this.#asked.delete(id)
  }
}
