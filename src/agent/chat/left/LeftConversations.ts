import { knownAccount } from '#account/knownAccount.ts'
import { scopeInCloud } from '#hosts/cloud/scopeInCloud.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { type Clock, inTime, sleep, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { hasLocks, type Locks, locks } from '#platform/locks.ts'
import { isNativeApp } from '#platform/native.ts'
import { type Windows, windows } from '#platform/windows.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import { splitAttachmentBlocks } from '#shared/transcript/attachments/attachments.ts'
import type { ChatController } from '../ConversationBinding.ts'
import { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { PendingUserMessage } from '../model.ts'
import type { ConversationSurroundings } from '../surroundings.ts'
import { askForOfficeLease, type OfficeLease, readOfficeLease } from './officeLease.ts'
import {
  isSamePlace,
  type LeftConversation,
  noteUnfinished,
  unfinishedAt,
  unfinishedConversations,
} from './unfinished.ts'

const lookMs = 1000
/** Until a computer is asked again that couldn't tell. */
const restMs = 10_000
/** A computer that is there and still hasn't heard everything after so many looks is left alone. */
const mostLooks = 30 * 60

interface Parts {
  ctl: ChatController
  storage: KeyValueStore
  clock: Clock
  /** Without them nothing goes on unseen: another window may have the conversation. */
  locks?: Locks
  windows: Pick<Windows, 'isAwake'>
  rosterFor: ConversationSurroundings['rosterFor']
  /** Where the office's assistant works now, if that can be told. */
  officeLease: () => Promise<OfficeLease | undefined>
  /** Whether the same person is still signed in. */
  isCurrent: () => boolean
  create: (ctl: ChatController, place: LeftConversation) => ConversationCoordinator
}

/**
 * Conversations that were left before their computer had heard all that the user wrote or ordered there. Once it is
 * back each goes on unseen until it has.
 */
export class LeftConversations {
  readonly #shown = new Set<LeftConversation>()
  /** Those that go on, each with what ends that. */
  readonly #unseen = new Map<LeftConversation, () => void>()
  readonly #unfollow: () => void

  constructor(private readonly parts: Parts) {
    this.#unfollow = parts.ctl.changes.subscribe(this.look)
  }

  /** A screen has the conversation from now on; the answer gives it back. */
  show(place: LeftConversation) {
    const { clock } = this.parts
    this.release(place)
    this.#shown.add(place)
    const held = this.#hold(place)
    return () => {
      this.#shown.delete(place)
      void held.then((letGo) => letGo())
      // A screen that is drawn anew has it again in a moment.
      clock.after(0, this.look)
    }
  }

  /** Ends what goes on unseen in that conversation. */
  release(place: LeftConversation) {
    for (const [unseen, end] of this.#unseen) if (isSamePlace(unseen, place)) end()
  }

  look = () => {
    const { ctl, storage, locks, isCurrent } = this.parts
    if (!isCurrent()) {
      this.#unfollow()
      for (const end of this.#unseen.values()) end()
      return
    }
    if (!locks) return
    const taken = [...this.#shown, ...this.#unseen.keys()]
    for (const place of unfinishedConversations(storage, knownAccount(ctl, storage))) {
      if (ctl.reachOf(place.host) !== 'there' || taken.some((other) => isSamePlace(other, place))) continue
      const { host, world = 'code' } = place
      const road = isCloudHostId(host) ? scopeInCloud(ctl, host, world) : ctl
      if (road) void this.#goOn(road, place)
    }
  }

  async #goOn(ctl: ChatController, place: LeftConversation) {
    const { clock } = this.parts
    const isWanted = () => this.#unseen.has(place)
    this.#unseen.set(place, () => this.#unseen.delete(place))
    const letGo = await this.#whenFree(place)
    const host = isWanted() ? await this.#hostOf(ctl, place).catch(() => undefined) : undefined
    if (isWanted()) {
      if (host === undefined) {
        if (ctl.reachOf(place.host) === 'there') await sleep(restMs, clock)
      } else if (host === place.host) await this.#finish(ctl, place)
      else {
        if (host) await this.#carry(ctl, place, host)
        this.#forget(place)
      }
      clock.after(0, this.look)
    }
    letGo()
    this.#unseen.delete(place)
  }

  /** Settles once no other window goes on with the conversation: one that shows it may sleep. */
  async #whenFree(place: LeftConversation) {
    const { ctl, storage, clock, windows } = this.parts
    const held = this.#hold(place)
    const letGo = () => void held.then((letGo) => letGo())
    const isHeld = held.then(() => true)
    while (this.#unseen.has(place) && !(await inTime(clock, restMs, isHeld, false))) {
      const { window } = unfinishedAt(storage, knownAccount(ctl, storage), place) ?? {}
      if (!window || !(await windows.isAwake(window))) break
    }
    return letGo
  }

  /** Settles once no other window has the conversation. */
  async #hold({ host, world = 'code', id }: LeftConversation) {
    const held = this.parts.locks?.hold(`tovra-chat|${JSON.stringify([host, world, id])}`)
    return (await held?.catch(() => {})) ?? (() => {})
  }

  /** The computer that goes on with the conversation, empty when none does; undefined when nobody can tell. */
  async #hostOf(ctl: ChatController, { id, host, world, isNew }: LeftConversation) {
    const { clock, rosterFor, officeLease } = this.parts
    if (isNew || id === mainWorkspaceSessionId) return host
    const roster = rosterFor(ctl)
    const find = () => roster.snapshot().rows.find(({ sessionId }) => sessionId === id)
    if (find()?.kind !== 'oa') {
      const request = { id, tail: 1, ...(world === 'workspace' && { world }) }
      const record = await computerOf(ctl, host, world, clock).command('sessions.get', request)
      if (!isRecord(record)) return ''
      if (!record.colleagueId && !record.colleague) return host
      await roster.refreshColleagueList()
    }
    const colleague = find()
    if (!colleague) return roster.snapshot().errored ? undefined : ''
    if (colleague.kind !== 'oa') return !colleague.hostId || colleague.hostId === host ? host : ''
    const lease = await officeLease()
    return lease?.isReady ? lease.host : undefined
  }

  /** The office's assistant works elsewhere now: words that were written to it go along. */
  async #carry(ctl: ChatController, place: LeftConversation, host: string) {
    const { create, storage } = this.parts
    const next = { ...place, host }
    const from = create(ctl, place).pending
    const to = create(ctl, next).pending
    await from.load()
    for (const message of from.snapshot().items.filter(isWhole))
      if (await to.keep(message)) from.retire(message.id)
    if (to.snapshot().items.length > 0) noteUnfinished(storage, knownAccount(ctl, storage), next, true)
  }

  async #finish(ctl: ChatController, place: LeftConversation) {
    const { clock, create } = this.parts
    const chat = create(ctl, place)
    const close = chat.start()
    this.#unseen.set(place, () => {
      this.#unseen.delete(place)
      close()
    })
    await chat.pending.load()
    // Only looks count: a phone that sleeps takes none.
    let looks = 0
    do {
      await sleep(lookMs, clock)
      looks++
      // Something may wait for the end of a long turn or upload, and lists show what it came to.
      if (chat.run.running || chat.draft.snapshot().sendWhenUploaded) looks = 0
    } while (
      chat.isOpen &&
      (chat.isUnfinished || chat.run.running || chat.sync.snapshot().syncing) &&
      ctl.boundCloudCurrent &&
      looks < mostLooks
    )
    if (!chat.isOpen) return
    close()
    if (chat.binding.reach === 'there') this.#forget(place)
  }

  /** What is left of it waits until somebody opens it. */
  #forget(place: LeftConversation) {
    const { ctl, storage } = this.parts
    noteUnfinished(storage, knownAccount(ctl, storage), place, false)
  }
}

/** Nothing that belongs to the message lies on the computer, or still has to be uploaded there. */
function isWhole({ audio, imageRefs, text }: PendingUserMessage) {
  const { files, videos } = splitAttachmentBlocks(text)
  return !audio && !imageRefs && files.length + videos.length === 0
}

/** Nobody is there to be asked. */
const consents = async () => aiConsentStore.snapshot().accepted

export const leftConversationsFor = perSignIn(
  (ctl: ChatController, _, signIn) =>
    new LeftConversations({
      ctl,
      storage: keyValue,
      clock: systemClock,
      locks: hasLocks || isNativeApp ? locks : undefined,
      windows,
      rosterFor,
      officeLease: async () => readOfficeLease((await askForOfficeLease(signIn))?.ok),
      isCurrent: signIn.isCurrent,
      create: (ctl, place) => new ConversationCoordinator(ctl, place, { isUnseen: true, consents }),
    }),
)
