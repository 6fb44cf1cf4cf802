import { errorMessage } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { Store } from '#shared/Store.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import {
  type ControlledPhone,
  listPhones,
  openPhoneSession,
  type PhoneSession,
  type WantedPhone,
} from './phoneCommands.ts'

interface PhoneControlView {
  /** The computer that operates the phones. */
  host?: string
  phones: readonly ControlledPhone[]
  isRefreshing: boolean
  isOpening: boolean
  error?: string
}

/** What to show first: a computer, or one of its conversations about a phone. */
export interface PhonePlace {
  host?: string
  sessionId?: string
}

/** The phones of the chosen computer, and the conversation about one of them. */
export class PhoneControl extends Store<PhoneControlView> {
  readonly sessions = new OpenPages<PhoneSession>(({ host, sessionId }) => `${host}:${sessionId}`)
  #listing = 0
  #opening = 0
  #hasOpened = false
  #unfollow = () => {}

  constructor(
    private readonly ctl: ComputerController,
    private readonly initial: PhonePlace,
  ) {
    super({ host: initial.host, phones: [], isRefreshing: false, isOpening: false })
  }

  /** Begins with the computer that is chosen; the answer ends it. */
  start = () => {
    this.#follow()
    return () => {
      this.#leave()
      this.#unfollow()
    }
  }

  choose = (host: string) => {
    const { host: before, isOpening } = this.snapshot()
    if (isOpening || host === before) return
    this.#leave()
    this.change({ host, phones: [], error: undefined })
    this.#follow()
  }

  refresh = async () => {
    const { host } = this.snapshot()
    if (!host) return
    const listing = ++this.#listing
    this.change({ isRefreshing: true, error: undefined })
    const answer = await listPhones(computerOf(this.ctl, host)).then(
      (phones) => ({ phones }),
      (error) => ({ error: errorMessage(error) }),
    )
    if (listing === this.#listing) this.change({ ...answer, isRefreshing: false })
  }

  open = async (wanted: WantedPhone) => {
    const { host, isOpening } = this.snapshot()
    if (!host || isOpening) return
    const opening = ++this.#opening
    this.change({ isOpening: true, error: undefined })
    try {
      const session = await openPhoneSession(computerOf(this.ctl, host), wanted)
      if (opening === this.#opening) {
        this.#hasOpened = true
        this.sessions.open(session)
      }
    } catch (error) {
      if (opening === this.#opening) this.change({ error: errorMessage(error) })
    }
    if (opening === this.#opening) this.change({ isOpening: false })
  }

  #follow() {
    const { host } = this.snapshot()
    this.#unfollow()
    if (!host) return
    const { sessionId } = this.initial
    const look = () => {
      void this.refresh()
      // What a notification led to opens as soon as its computer is there, unless another one was opened meanwhile.
      if (sessionId && host === this.initial.host && !this.#hasOpened) void this.open({ sessionId })
    }
    this.#unfollow = computerOf(this.ctl, host).onBack(look)
    look()
  }

  /** Whatever is on its way comes too late. */
  #leave() {
    this.#listing++
    this.#opening++
    this.change({ isRefreshing: false, isOpening: false })
  }
}
