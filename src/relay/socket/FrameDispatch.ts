/*
 * Routes each frame of the relay by its type: to the controller's link, to the connection state,
 * to whoever waits for an answer, or to the listeners of one topic. Encrypted messages of a host
 * take a longer way: they are decrypted at once, queued behind the message before, checked for a
 * changed key and for duplicates, and then offered to the host notices before the pending
 * commands. The state kept here is the tail of that queue and the beginnings of recent messages.
 */
import { Listeners, quietly } from '#shared/Listeners.ts'
import {
  isMiniAppRevokedEvent,
  isMiniAppRoomEvent,
  type MiniAppRevokedEvent,
  type MiniAppRoomEvent,
} from '#shared/miniapps/relayEvents.ts'
import { type AttendanceNotice, parseAttendanceNotice } from '#shared/office/attendanceNotice.ts'
import { RecentIds } from '#shared/RecentIds.ts'
import { isRecord } from '#shared/records.ts'
import { type DecryptedMessage, decryptMessage } from './cipher.ts'
import {
  type DocsEvent,
  type DriveEvent,
  docsEvent,
  driveEvent,
  type HostMessage,
  type HostRow,
  type ImEvent,
  imEvent,
  type OaEvent,
  oaEvent,
  type RelayFrame,
  readHostRows,
  type TablesEvent,
  tablesEvent,
} from './frames.ts'
import type { HostNoticeDispatch } from './HostNoticeDispatch.ts'
import type { AttentionItem, HostNotices, RunNotice, SessionNotice } from './HostNotices.ts'
import type { ImSends } from './ImSends.ts'
import type { PendingCommands } from './PendingCommands.ts'
import type { RelayConnection, RelayStatus } from './RelayConnection.ts'

const rememberedMessages = 2048

/** Everyone who listens to the controller as a whole. */
export const controllerListeners = () => ({
  attention: new Listeners<[item: AttentionItem]>(),
  bgTasks: new Listeners(),
  colleagues: new Listeners(),
  config: new Listeners(),
  docs: new Listeners<[event: DocsEvent]>(),
  drive: new Listeners<[event: DriveEvent]>(),
  im: new Listeners<[event: ImEvent]>(),
  linkRestored: new Listeners(),
  miniApp: new Listeners<[event: MiniAppRevokedEvent]>(),
  miniAppRoom: new Listeners<[event: MiniAppRoomEvent]>(),
  notebook: new Listeners(),
  oa: new Listeners<[event: OaEvent | AttendanceNotice]>(),
  remoteAssistance: new Listeners<[session: unknown]>(),
  run: new Listeners<[notice: RunNotice]>(),
  sessions: new Listeners<[notice: SessionNotice]>(),
  status: new Listeners<[status: RelayStatus]>(),
  tables: new Listeners<[event: TablesEvent]>(),
})

type ControllerListeners = ReturnType<typeof controllerListeners>

/**
 * The key is asked for again after decryption and compared by identity, so it must stay the same
 * object throughout a sign-in. A second import of equal bytes would get messages dropped that are
 * still on their way.
 */
export interface DispatchLink {
  /** The account's key while signed in. */
  key(): CryptoKey | undefined
  /** The relay told the account's id. */
  accountKnown(account: string): void
  hostsChanged(hosts: HostRow[]): void
  modelsChanged(): void
  /** The relay refuses the sign-in itself. */
  signInRefused(passwordChanged: boolean): void
  friendRemote(frame: RelayFrame): void
}

interface DispatchParts {
  connection: Pick<RelayConnection, 'set' | 'greeted' | 'failed' | 'pongCapable'>
  listeners: ControllerListeners
  notices: Pick<HostNotices, 'fanOut'>
  hostNotices: Pick<HostNoticeDispatch, 'take'>
  pending: Pick<PendingCommands, 'reply'>
  imSends: Pick<ImSends, 'answered'>
}

/** Sends every frame of the relay to where it belongs. */
export class FrameDispatch {
  /** Settles with the message before; messages are decrypted side by side but handed on in order. */
  #previous: Promise<void> = Promise.resolve()
  /** How the latest messages begin. No two begin alike, so one that does came twice. */
  readonly #seen = new RecentIds(rememberedMessages)

  constructor(
    private readonly link: DispatchLink,
    private readonly parts: DispatchParts,
  ) {}

  /**
   * A type without an entry of its own in the table is ignored. Types that begin with
   * friend-remote- never get as far as the table; for friend-remote-state the link handles the
   * frame before the listeners hear of the session.
   */
  onMessage(frame: RelayFrame) {
    if (frame.t.startsWith('friend-remote-')) {
      this.link.friendRemote(frame)
      if (frame.t === 'friend-remote-state') this.parts.listeners.remoteAssistance.tell(frame.session)
    } else if (Object.hasOwn(this.#types, frame.t)) this.#types[frame.t]?.(frame)
  }

  readonly #types: Partial<Record<string, (frame: RelayFrame) => void>> = {
    ready: ({ account }) => this.link.accountKnown(String(account ?? '')),
    pong: () => {
      this.parts.connection.pongCapable = true
    },
    pending: () => this.parts.connection.set('pending'),
    approved: () => this.parts.connection.greeted(),
    denied: () => this.parts.connection.set('denied'),
    hosts: ({ hosts }) => this.link.hostsChanged(readHostRows(hosts)),
    error: ({ code, reason }) => {
      // The code auth with the reason password_changed refuses the sign-in with true, auth alone
      // with false. Another code ends in failed(true), even with that reason, and a frame without
      // a code in failed(false).
      const passwordChanged = code === 'password_changed' || reason === 'password_changed'
      if (code === 'auth' || code === 'password_changed') this.link.signInRefused(passwordChanged)
      else this.parts.connection.failed(Boolean(code))
    },
    'from-host': ({ host, payload }) => {
      if (typeof host === 'string' && typeof payload === 'string') this.onResponse(host, payload)
    },
    'im-ack': (frame) => this.parts.imSends.answered(frame),
    'im-err': (frame) => this.parts.imSends.answered(frame),
    'models-changed': () => this.link.modelsChanged(),
    attention: ({ attention }) => {
      if (!isRecord(attention)) return
      const { host } = attention
      // Only the fan-out to the watchers of one computer needs a host. An item without one still
      // reaches the general listeners below.
      if (typeof host === 'string') {
        this.parts.notices.fanOut(host, (handlers) => handlers.attention?.(attention))
      }
      this.parts.listeners.attention.tell(attention)
    },
    im: (frame) => this.parts.listeners.im.tell(imEvent(frame)),
    notebook: ({ event }) => {
      if (event === 'changed') this.parts.listeners.notebook.tell()
    },
    oa: (frame) => {
      // An att-notice that its parser turns down tells nobody; it doesn't fall back to oaEvent.
      const event = frame.event === 'att-notice' ? parseAttendanceNotice(frame) : oaEvent(frame)
      if (event) this.parts.listeners.oa.tell(event)
    },
    tables: (frame) => this.parts.listeners.tables.tell(tablesEvent(frame)),
    docs: (frame) => this.parts.listeners.docs.tell(docsEvent(frame)),
    drive: (frame) => this.parts.listeners.drive.tell(driveEvent(frame)),
    miniapp: (frame) => {
      if (isMiniAppRevokedEvent(frame)) this.parts.listeners.miniApp.tell(frame)
    },
    'miniapp-room': (frame) => {
      if (isMiniAppRoomEvent(frame)) this.parts.listeners.miniAppRoom.tell(frame)
    },
    colleagues: () => this.parts.listeners.colleagues.tell(),
  }

  /** Decrypts what a host sent; what can't be read is dropped, and its command runs into its time limit. */
  onResponse(host: string, payload: string) {
    // While signed out there is no key: the message is dropped and takes no place in the queue.
    const key = this.link.key()
    if (key) this.#previous = this.#takeInTurn(host, payload, key, this.#previous)
  }

  /**
   * Decryption starts before the wait. If A needs 30 ms and B, which came just after it, needs 5,
   * B is ready first and is still handed on after A. An unreadable message waits for its turn too,
   * because the next one awaits only this promise and could otherwise overtake an earlier one.
   */
  async #takeInTurn(host: string, payload: string, key: CryptoKey, previous: Promise<void>) {
    let reply: DecryptedMessage | undefined
    try {
      reply = await decryptMessage(key, payload)
    } catch {}
    await previous
    // The user may have changed during the awaits. What was read with the old key must not reach
    // the commands of the new sign-in.
    if (!reply || !isRecord(reply.message) || this.link.key() !== key) return
    // For abc.def the beginning is abc. It is remembered only once decryption has succeeded, so a
    // damaged copy doesn't shut out a good one that follows.
    const [start = ''] = payload.split('.', 1)
    if (this.#seen.has(start)) return
    this.#seen.add(start)
    const { message, binaryBody } = reply
    // The bytes become a property of the result, which takes a record: beside a result such as 5
    // they are left out.
    if (binaryBody && isRecord(message.result)) message.result.binaryBody = binaryBody
    // An exception that escaped from here would reject this promise and, through the await above,
    // every message queued behind it.
    quietly(() => this.processResponse(host, message))
  }

  /** Takes one message of a host, from the relay or from a cloud assistant. */
  processResponse(host: string, message: HostMessage) {
    // Messages of a cloud assistant enter here directly, without decryption, queue or duplicate
    // check. What the notices take never gets to the pending commands.
    if (!this.parts.hostNotices.take(host, message)) this.parts.pending.reply(host, message)
  }
}
