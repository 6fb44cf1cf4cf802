/*
 * Takes requests to open a chat or a home view and passes them to Places. A chat that isn't listed
 * yet is kept as the one wanted request; each change of the chat list tries it again, until it
 * opens or the user has moved on.
 */
import { type ImOpenRequest, listen } from '#shared/events.ts'
import { takePendingImOpen } from '#shared/pendingRoutes.ts'
import type { Messaging } from '../data/Messaging.ts'
import { type HomeView, imViews, type Places } from './Places.ts'

interface Wanted {
  conv: string
  seq?: number
  /** Where the user was then: who has gone elsewhere since stays there. */
  move: number
}

/**
 * An unknown name gives undefined, and #show then changes no view.
 */
const viewOf = (name: string) => imViews.find((view) => view === name)

/** Opens what notifications and other tabs ask for, as soon as the list has it. */
export class OpenRequests {
  #wanted: Wanted | undefined

  constructor(
    private readonly places: Places,
    private readonly messaging: Pick<Messaging, 'chats' | 'signIn'>,
  ) {}

  /** The answer ends it. */
  start() {
    const { chats, signIn } = this.messaging
    const take = (told?: ImOpenRequest) => {
      // A pending request goes before what the event itself carries, which counts only if it names
      // a view.
      const request = takePendingImOpen(signIn.ctl.account)
      if (request !== undefined) this.#hear(request)
      else if (typeof told === 'object' && 'view' in told) this.#show(told.view)
    }
    const stops = [listen('tovra:im-open', (told) => take(told)), chats.subscribe(this.#handleImOpenRequest)]
    // Picks up a request that was left before anybody listened.
    take()
    return () => {
      for (const stop of stops) stop()
    }
  }

  #hear(request: ImOpenRequest) {
    if (typeof request === 'object' && 'view' in request) return this.#show(request.view)
    const { conv, seq } = typeof request === 'string' ? { conv: request, seq: undefined } : request
    // A string such as 'view:contacts' leads to the view contacts, not to a chat.
    if (conv.startsWith('view:')) return this.#show(viewOf(conv.slice('view:'.length)))
    this.#wanted = { conv, move: this.places.moves, ...(seq !== undefined && { seq }) }
    this.#handleImOpenRequest()
    // Still wanted means that the list lacks the chat, so a fresh list is fetched; the
    // subscription does the rest.
    if (this.#wanted) void this.messaging.chats.refreshConversations()
  }

  #show(view: HomeView | undefined) {
    // A view asked for later replaces a chat that is still awaited.
    this.#wanted = undefined
    if (view) this.places.returnToView(view)
  }

  #handleImOpenRequest = () => {
    const { messaging, places } = this
    const wanted = this.#wanted
    if (!wanted) return
    const row = messaging.chats.find(wanted.conv)
    const isStillWanted = wanted.move === places.moves
    if (isStillWanted && !row) return
    // Cleared before the chat opens, so a change of the list in between can't open it a second
    // time.
    this.#wanted = undefined
    if (!isStillWanted) return
    const isOpen = places.visit?.conv === wanted.conv
    // With a last message of 42, a closed chat wanted at 42 just opens, while 40 is jumped to. In
    // a chat that is open already, 42 is jumped to as well.
    places.openChat(wanted.conv, isOpen || wanted.seq !== row?.lastSeq ? wanted.seq : undefined)
    if (!row) void messaging.chats.refreshConversations()
  }
}
