/*
 * Drives what people write in chats, groups, moments and lists of friends through the data
 * classes, without a screen. An entry sets up its account and group, then returns `write`, which
 * tries a text and tells whether it went through, and `there`, which reads the server side. Some
 * add `typed`, the text still held for another try, and `shown`, what the phone displays as done.
 * A `write` may follow a failed one, so many entries first look for what was left behind and take
 * it up again instead of starting a second one.
 */
import { vi } from 'vitest'
import { forwardToTargets } from '#forward/chat/forwardToTargets.ts'
import { Forwarding } from '#forward/ledger/Forwarding.ts'
import { OwnBots } from '#im/bots/OwnBots.ts'
import { Messaging } from '#im/data/Messaging.ts'
import { submitComposer } from '#im/data/send/submitComposer.ts'
import { testSurroundings } from '#im/data/testSurroundings.ts'
import { Moments } from '#moments/Moments.ts'
import { PostQueue } from '#moments/queue/PostQueue.ts'
import { phoneWithPosts } from '#moments/queue/testKeptPosts.ts'
import { uploadMomentPick } from '#moments/queue/uploadMomentPick.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { randomId } from '#platform/randomId.ts'
import { askRelay } from '#relay/http/askRelay.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { workbenchFor } from '#workbench/Workbench.ts'
import type { Somebody } from './testLine.ts'
import type { Writes } from './testWrites.ts'

/** The owner of a group with Lin, and what their phone knows of it. */
export async function group({ ctl, told }: Somebody) {
  const made = { title: '徒步', members: ['lin'], agents: [], groupKind: 'personal' }
  const conv = String((await askRelay(ctl, 'POST', '/app/im/groups', { body: made })).ok?.conv)
  const messaging = new Messaging(signedInTo(ctl), testSurroundings(systemClock, { keyValue }))
  // The phone learns of the group only by this refresh, since the request above went past its
  // messaging.
  await messaging.chats.refreshConversations()
  const path = `/app/im/groups/${encodeURIComponent(conv)}`
  return { conv, messaging, path, told, group: messaging.groups.of(conv), bench: workbenchFor(ctl, conv) }
}

export const imWrites: Writes = {
  async 'a message'(who) {
    const { ctl, told } = who
    // The socket is deaf, so that messages take the way on which they go wrong here.
    const value = async () => ({ kind: 'undelivered', wsOpen: false })
    // `configurable` lets the property be defined again on the same controller; without it a
    // second definition would throw.
    Object.defineProperty(ctl, 'imSend', { value, configurable: true })
    const { conv } = await group(who)
    const signIn = signedInTo(ctl)
    const clock = new ManualClock(Date.now())
    // A second messaging beside the one that `group` made, because this one has to run on the
    // manual clock. Only the id of the chat is taken from there.
    const messaging = new Messaging(signIn, testSurroundings(clock, { keyValue }))
    await messaging.chats.refreshConversations()
    const { outbox, sending, threads } = messaging
    const composer = sending.composers.of(conv)
    // The message in the chat that still carries a local state, be it on its way or failed;
    // `undefined` once none is left.
    const unsent = () =>
      threads
        .of(conv)
        .snapshot()
        .rows.find(({ local }) => local)
    return {
      async write(text) {
        const failed = unsent()
        // The same text again means a retry of the failed message. Another text first discards the
        // failed one, so at most one message is left unsent.
        if (failed?.body === text) await sending.retryFailedMessage(failed, async () => true)
        else {
          if (failed) await sending.discardLocalMessage(conv, failed)
          composer.write(text)
          await submitComposer(messaging, conv)
        }
        // The half minute that it has passes no faster than requests are answered here.
        const isSettled = async () => {
          // Each round moves the clock on by 50 ms, so half a minute takes 600 rounds. The wait
          // also ends when the sign-in is over, as nothing would settle then.
          await clock.advance(50)
          return !signIn.isCurrent() || unsent()?.local !== 'sending'
        }
        await vi.waitUntil(isSettled, { interval: 1, timeout: 20_000 })
        // All three must hold: no local message, an empty composer and nothing left in the outbox.
        return unsent() === undefined && composer.isEmpty && !outbox.queue.items().length
      },
      // A failed message has left the composer, so its text is looked for in the chat first.
      typed: () => unsent()?.body ?? composer.snapshot().text,
      shown: () =>
        threads
          .of(conv)
          .snapshot()
          .rows.flatMap(({ body, local }) => (local ? [] : [body])),
      there: () => told(`/app/im/pull?conv=${encodeURIComponent(conv)}&since=0&limit=200`, 'messages.body'),
    }
  },
  async 'a message that is passed on'({ ctl, order, told }) {
    const { conv = '' } = order('message', { from: 'lin', text: '七点见' })
    const forwarding = new Forwarding(signedInTo(ctl), async () => true)
    const files = { forPeople: async (id: string) => id }
    const run = { ctl, files, forwarding, isListed: () => true, onBusy: () => {} }
    const lin = { key: 'u:lin', kind: 'contact', to: 'lin', name: '林夏' } as const
    return {
      async write(note) {
        // Every try begins anew, but only one without failures is finished.
        forwarding.begin([lin.name])
        const source = { kind: 'messages', conv, seqs: [1] } as const
        const { failed } = await forwardToTargets({ ...run, source }, [lin], note)
        if (failed === 0) forwarding.finish()
        return failed === 0
      },
      // This is the whole chat, so it includes Lin's own 七点见 beside the notes.
      there: () => told(`/app/im/pull?conv=${encodeURIComponent(conv)}&since=0&limit=200`, 'messages.body'),
    }
  },
  async 'a post'(who) {
    const { messaging, told } = await group(who)
    const kept = phoneWithPosts().start()
    const queue = new PostQueue({ clock: systemClock, randomId, upload: uploadMomentPick, kept })
    const { composing, feedOf } = new Moments(messaging, queue, () => {})
    const waiting = () => queue.snapshot().posts
    return {
      async write(text) {
        const [failed] = waiting()
        // Resuming takes the failed post back into the composer, where the new text replaces the
        // old. Otherwise it would stay in the queue beside the next one.
        if (failed) composing.resume(failed)
        composing.write(text)
        composing.post()
        // `every` is true of an empty list as well, so the wait ends both when the post has left
        // the queue and when it has failed. The length then tells which of the two it was.
        await vi.waitUntil(() => waiting().every(({ status }) => status === 'failed'), { timeout: 20_000 })
        return waiting().length === 0
      },
      typed: () => waiting()[0]?.text ?? composing.snapshot().text,
      shown: () =>
        feedOf()
          .snapshot()
          .posts.map(({ text }) => text),
      there: () => told(`/app/im/moments?author=${who.ctl.username}&limit=100`, 'moments.text'),
    }
  },
  'a request for friendship'({ control, ctl, told }) {
    const { friends } = new Messaging(signedInTo(ctl), testSurroundings(systemClock, { keyValue }))
    const names = new Map<string, string>()
    // The way back from an account name to the text it was made for; a name that isn't known is
    // returned as it is.
    const textOf = (name: string) => [...names].find(([, known]) => known === name)?.[0] ?? name
    return {
      async write(text) {
        // A text stands for one account: trying it again asks the same person, while a new text
        // has a new account made.
        const name = names.get(text) ?? control({ action: 'account' }).username!
        names.set(text, name)
        friends.edit({ handle: name })
        return friends.addFriendByHandle()
      },
      typed: () => textOf(friends.snapshot().handle),
      there: async () => (await told('/app/im/friends', 'outgoing.username')).map(textOf),
    }
  },
  async 'somebody for a group'(who) {
    const { conv, messaging, path, told } = await group(who)
    const { additions } = messaging.groups
    const names = new Map<string, string>()
    const textOf = (name: string) => [...names].find(([, known]) => known === name)?.[0] ?? name
    const batch = () => additions.snapshot().batches[0]
    return {
      async write(text) {
        const name = names.get(text) ?? who.control({ action: 'account' }).username!
        names.set(text, name)
        const last = batch()
        // The batch lists failures by the name given to it, which is the text and not the account
        // name. If this text failed, its batch is retried; otherwise the old batch is closed
        // before a new one starts.
        if (last?.failed.some((one) => one.name === text)) additions.retry(last.id)
        else {
          if (last) additions.close(last.id)
          additions.startMemberAdd(conv, [{ key: `h:${name}`, name: text }])
        }
        // No batch at all counts as settled too, and so does a sign-in that has ended while the
        // batch was pending.
        await vi.waitUntil(() => !batch()?.isPending || !messaging.signIn.isCurrent(), { timeout: 20_000 })
        return !batch()?.failed.length
      },
      there: async () => (await told(path, 'members.username')).map(textOf),
    }
  },
  async 'the name of a group'(who) {
    const { group: it, path, told } = await group(who)
    return {
      write: async (text) => (await it.renameGroupChat(text)) === undefined,
      shown: () => [it.snapshot().info?.title ?? ''],
      there: () => told(path, 'title'),
    }
  },
  async 'what a group announces'(who) {
    const { group: it, path, told } = await group(who)
    return {
      write: async (text) => (await it.publishAnnouncement(text)) === undefined,
      shown: () => [it.snapshot().info?.announcement ?? ''],
      there: () => told(path, 'announcement'),
    }
  },
  async 'a group'(who) {
    const { messaging, told } = await group(who)
    const { creation } = messaging.groups
    return {
      async write(text) {
        // After a failed try the sheet is still open, and opening it again is skipped.
        if (!creation.sheet.snapshot().now) creation.openGroupTypeSheet()
        creation.next()
        creation.edit({ title: text })
        // Choosing is a toggle: without this check a second try would take Lin out again.
        if (!creation.snapshot().members.has('lin')) creation.toggleMember('lin')
        // Here `undefined` means failure, the opposite of renaming or announcing, where it means
        // success.
        return (await creation.createGroupChat()) !== undefined
      },
      typed: () => creation.snapshot().title,
      shown: () => messaging.chats.snapshot().rows.map(({ title }) => title),
      there: () => told('/app/im/conversations?private=1&activityVersion=3', 'conversations.title'),
    }
  },
  async 'a to-do of a group'(who) {
    const { conv, messaging, told } = await group(who)
    const todos = messaging.todos.of(conv)
    return {
      write: async (text) => (await todos.add({ text, dueAt: 0, repeat: '', remind: [] })) === undefined,
      shown: () => todos.snapshot().rows.map(({ text }) => text),
      there: () => told(`/app/im/todos?conv=${encodeURIComponent(conv)}`, 'todos.text'),
    }
  },
  async 'a bot'({ ctl, told }) {
    const bots = new OwnBots(signedInTo(ctl))
    // Until the bots are loaded there is no list, and `shown` would give an empty one.
    await bots.load()
    return {
      write: bots.create,
      shown: () => (bots.snapshot().bots ?? []).map(({ name }) => name),
      there: () => told('/app/im/bots', 'bots.name'),
    }
  },
  async 'a comment on a post'(who) {
    const { messaging, told } = await group(who)
    const { id } = who.control({ action: 'moment', from: who.ctl.username, text: '早安' })
    const moments = new Moments(messaging, undefined, () => {})
    const post = moments.postOf(id!)
    // The comment needs the loaded post: `write` takes it from the snapshot, which has to hold it
    // by then.
    await post.load()
    const comment = moments.commentOn('post')
    return {
      async write(text) {
        const [known] = post.snapshot().posts
        comment.open(known!)
        comment.write(text)
        await comment.send()
        // The bar closes once the comment is sent. If it is still open, the comment was not taken,
        // and `typed` reads the text from it.
        return comment.bar.snapshot().now === undefined
      },
      typed: () => (comment.bar.snapshot().now ? comment.snapshot().text : ''),
      shown: () => post.snapshot().posts.flatMap(({ comments }) => comments.map(({ text }) => text)),
      there: () => told(`/app/im/moments/one?id=${id}`, 'moment.comments.text'),
    }
  },
}
