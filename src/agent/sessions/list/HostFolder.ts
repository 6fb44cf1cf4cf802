/*
 * Finds out a computer's working folder with system.info and publishes it as path. It asks at the
 * start, on each return of the computer and every three seconds, until a reply has given a folder.
 */
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { CodeHost } from './CodeHost.ts'

const retryMs = 3000

interface View {
  /** Nothing until the computer has told it. */
  path?: string
}

/** The folder in which a computer's assistant works unless told otherwise. */
export class HostFolder extends Store<View> {
  constructor(private readonly host: CodeHost) {
    super({})
  }

  protected override whileHeard() {
    const { ctl, device, clock } = this.host
    const ask = new Reload(async () => {
      // Once the path is known the timer goes on, but each tick ends here without a request.
      if (this.snapshot().path || ctl.reachOf(device) !== 'there') return
      // A failed command counts as no folder, so nothing is thrown and the next tick tries again.
      const path = await this.host.command('system.info').then(readFolder, () => undefined)
      if (path) this.change({ path })
    })
    const again = () => void ask.refresh()
    const stops = [this.host.onReached(again), clock.every(retryMs, again)]
    again()
    return () => {
      for (const stop of stops) stop()
    }
  }
}

/**
 * Takes the first filled value in this order; a reply with only homeDir and root gives homeDir.
 */
const readFolder = (reply: unknown) =>
  isRecord(reply) ? (filledText(reply.cwd) ?? filledText(reply.homeDir) ?? filledText(reply.root)) : undefined
