import { type Clock, systemClock } from '#platform/clock.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Pages } from '#shared/sync/Pages.ts'
import { readClaudeSessions } from '../claudeSession.ts'

type DeskController = ComputerController & Pick<MultiNodeController, 'watchHost'>

interface View {
  /** Where a new session's folder is looked for first. */
  folder: string
}

/** What the phone knows of a Mac's native sessions, for as long as their screen is open. */
export class ClaudeDesk extends Store<View> {
  readonly #computer
  readonly sessions

  constructor(
    private readonly ctl: DeskController,
    device: string,
    clock: Clock = systemClock,
  ) {
    super({ folder: '/' })
    const computer = computerOf(ctl, device, undefined, clock)
    this.#computer = computer
    this.sessions = new Pages({
      idOf: ({ id }) => id,
      fetch: async () => {
        const reply = await computer.command('claude.sessions.list')
        if (!Array.isArray(reply)) throw new Error('电脑的回复看不懂')
        return { rows: readClaudeSessions(reply) }
      },
    })
  }

  /** Reads everything now and whenever it may have changed; the answer ends that. */
  follow = () => {
    const { device, onBack } = this.#computer
    const { refresh } = this.sessions
    const read = () => {
      void refresh()
      void this.#readFolder()
    }
    // A turn brings a session to the top, when it begins and once more when it has ended.
    const stops = [onBack(read), this.ctl.watchHost(device, { run: () => void refresh() })]
    read()
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #readFolder() {
    const info = await this.#computer.command('system.info').catch(() => undefined)
    const folder = isRecord(info) && (filledText(info.cwd) ?? filledText(info.root))
    if (folder) this.change({ folder })
  }
}
