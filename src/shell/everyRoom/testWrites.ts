/*
 * Gathers ways to write something and to check afterwards whether it arrived, each under a name
 * that a test can show. An entry sets up its own user data, then returns `write`, which acts
 * through the same classes as the screens, and `there`, which reads back what the relay or the
 * computer has. `write` turns the different answers of these classes into one boolean. The entries
 * keep drafts and clients in their closures, so repeated calls of `write` share them as repeated
 * presses on one screen would.
 */
import { SubAccounts } from '#account/members/SubAccounts.ts'
import { ProfileDraft } from '#colleagues/editor/ProfileDraft.ts'
import { GroupBook } from '#colleagues/groups/GroupBook.ts'
import { readDirectoryListing } from '#hosts/folders/listing.ts'
import { RemoteFolder } from '#hosts/folders/RemoteFolder.ts'
import { hostDraftId } from '#hosts/hostDrafts.ts'
import { KnowledgeLibraries } from '#hosts/knowledge/KnowledgeLibraries.ts'
import { KnowledgePairs } from '#hosts/knowledge/KnowledgePairs.ts'
import { knowledgeBaseScope } from '#hosts/knowledge/knowledgeBaseScope.ts'
import { readLibraries, readQa } from '#hosts/knowledge/knowledgeRecords.ts'
import { AssistantPersona } from '#hosts/settings/AssistantPersona.ts'
import { readPersona } from '#hosts/settings/assistantRecords.ts'
import { mailDirectoryOf } from '#mail/accounts/mailDirectoryOf.ts'
import { myProfileFor } from '#me/profile/MyProfile.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { assistanceRequests } from '#remote/assist/assistanceRequests.ts'
import { beginAssistance } from '#remote/assist/beginAssistance.ts'
import { dialClientFor } from '#voice/dial/DialClient.ts'
import { assistantWrites } from './testAssistantWrites.ts'
import { driveWrites } from './testDriveWrites.ts'
import type { Somebody } from './testLine.ts'
import { workWrites } from './testWorkWrites.ts'

/**
 * `write` and `there` are required, the other two only where a kind keeps such state. The retry
 * test relies on this contract: after a claimed success `typed` must no longer hold the text,
 * after a failure it still must, and `there` must list the text exactly once when all is over.
 */
export interface Writing {
  /** As the screen does it, with the answer that it gives its user: whether it was done. */
  write: (text: string) => Promise<boolean>
  /** What still stands in the form, where that is kept by more than its screen. */
  typed?: () => string
  /** What the phone shows as done. */
  shown?: () => readonly string[]
  /** All of this kind that the relay has. */
  there: () => Promise<readonly string[]>
}

/**
 * An entry may return its `Writing` directly or as a promise; a caller that awaits it handles
 * both.
 */
export type Writes = Record<string, (who: Somebody) => Promise<Writing> | Writing>

/**
 * The imported tables are spread first, so an entry below with the same name would silently
 * replace theirs. Names have to stay unique for every kind to be tried.
 */
export const ownWrites: Writes = {
  ...assistantWrites,
  ...driveWrites,
  ...workWrites,
  async 'a name for a friend'({ ctl, told }) {
    const contacts = contactsFor(ctl)
    return {
      // Done means that the answer has an `ok`. No answer at all and an answer without it both
      // come out as false.
      write: async (text) => (await contacts.saveRemark('lin', text))?.ok !== undefined,
      shown: () => [...contacts.snapshot().remarks.values()],
      there: () => told('/app/im/remarks', 'remarks.remark'),
    }
  },
  async 'the own profile'({ ctl, told }) {
    const profile = myProfileFor(ctl)
    return {
      write: (text) => profile.save('bio', text),
      there: () => told('/app/im/me', 'bio'),
    }
  },
  async 'a member account'({ ctl, order, told }) {
    order('members', { limit: 50 })
    const members = new SubAccounts(ctl, () => {})
    return {
      async write(text) {
        // The text goes into the name with an m before it and unchanged into the note: '11' gives
        // the name 'm11' and the note '11'. `there` reads the notes, so they compare directly with
        // the text.
        const body = { name: `m${text}`, password: 'sandbox-password', quotaMonthly: 0, note: text }
        return (await members.act({ method: 'POST', body }))?.ok !== undefined
      },
      there: () => told('/account/subs?q=&limit=50&offset=0', 'subs.note'),
    }
  },
  async 'a group of colleagues'({ ctl, told }) {
    const book = new GroupBook(ctl, 'col-mia', [], '')
    return { write: book.create, there: () => told('/app/colleague-groups', 'groups.name') }
  },
  'a colleague'({ ctl, told }) {
    const begin = () => {
      const draft = new ProfileDraft(ctl, { kind: 'create' }, rosterFor(ctl), async () => false)
      draft.open()
      draft.meetHosts(ctl.hosts)
      return draft
    }
    // After a full save a new draft takes the place of the old one, as a new form would, and
    // `typed` reads from it. After a failure the same draft stays, so its text is kept and the
    // next try saves that draft again.
    let draft = begin()
    return {
      async write(name) {
        draft.edit({ name, title: '前端' })
        const isSaved = (await draft.save()) === 'all'
        if (isSaved) draft = begin()
        return isSaved
      },
      typed: () => draft.snapshot().name,
      there: () => told('/app/colleagues', 'colleagues.name'),
    }
  },
  async 'a knowledge base'({ ctl }) {
    const call = knowledgeBaseScope(ctl, ctl.hosts[0]!.device)
    // The callback builds the id of a draft from the user name and the place, so drafts of
    // different users on one phone get separate ids.
    const libraries = new KnowledgeLibraries(call, (...place) => hostDraftId(ctl.username, ...place))
    await libraries.load()
    return {
      write: libraries.create,
      there: async () => readLibraries(await call('kb.list')).libraries.map(({ name }) => name),
    }
  },
  async 'a question with its answer'({ ctl }) {
    const call = knowledgeBaseScope(ctl, ctl.hosts[0]!.device)
    // The default object keeps the destructuring from throwing when no library is listed.
    const [{ id: kbId } = { id: '' }] = readLibraries(await call('kb.list')).libraries
    const pairs = new KnowledgePairs(call, kbId, (name) => hostDraftId(ctl.username, kbId, name))
    await pairs.load()
    return {
      write: (question) => pairs.save({ question, answer: '有' }),
      there: async () => readQa(await call('kb.qaList', { kbId })).map(({ question }) => question),
    }
  },
  async 'who an assistant is'({ ctl }) {
    const ask = computerOf(ctl, ctl.hosts[0]!.device).command
    const persona = new AssistantPersona(ask, hostDraftId(ctl.username, 'persona'))
    await persona.load()
    return {
      // Saving reports through the snapshot instead of a return value, so the result is read after
      // `save` has finished. Only an error there counts as a failure.
      async write(text) {
        persona.type(text)
        await persona.save()
        return persona.snapshot().saved?.error === undefined
      },
      // An assistant has a single persona text, so this list has one entry and a later text takes
      // the place of the earlier one.
      there: async () => [readPersona(await ask('persona.get'))!.text],
    }
  },
  async 'a folder on a computer'({ ctl }) {
    const ask = computerOf(ctl, ctl.hosts[0]!.device).command
    const folder = new RemoteFolder(ask)
    // The folder is opened once, before the first name is made in it, and every later `make` goes
    // through this same object.
    await folder.open('')
    return {
      write: (name) =>
        folder.make(name).then(
          () => true,
          () => false,
        ),
      there: async () =>
        readDirectoryListing(await ask('fs.list', { path: '' }))!.entries.map(({ name }) => name),
    }
  },
  async 'a word to the phone AI in a call'({ ctl, order }) {
    // The steps of the call build on each other: `placeCall` gives the id, and the call is picked
    // up before anything is said in it. `say` and `read` then both use that id.
    order('callees', { awake: false })
    const { id } = order('placeCall')
    order('pickUp')
    const client = dialClientFor(ctl)
    return {
      write: async (text) => (await client.say(id!, text)).ok,
      there: async () => {
        const read = await client.read(id!)
        return read.state === 'found' ? read.value.turns.map(({ content }) => content) : []
      },
    }
  },
  async 'help with a computer'({ control, ctl, order, told }) {
    const friend = control({ action: 'account' }).username!
    // `begun` and `hasFailed` carry over from one try to the next. A computer is ordered only for
    // a device that wasn't tried before, so a second try for '11' doesn't add the computer '11'
    // again.
    const begun: string[] = []
    let hasFailed = false
    /** Those of which the chat tells. */
    const sessions = async () => {
      const chats = await told('/app/im/conversations?private=1&activityVersion=3', 'conversations.id')
      const chat = chats.find((id) => id.includes(friend))
      const path = chat && `/app/im/pull?conv=${encodeURIComponent(chat)}&since=0&limit=50`
      return path ? told(path, 'messages.quote.remoteAssistance.id') : []
    }
    return {
      async write(device) {
        if (!begun.includes(device))
          order('computer', { device, name: device, version: '3.2.0', platform: 'darwin' })
        begun.push(device)
        const wish = { to: friend, direction: 'invite', hostDevice: device } as const
        // After a failure the last session that the chat tells of is offered to `beginAssistance`
        // through its callback, so a session that was begun although its answer got lost can be
        // found again. After a success nothing is looked up.
        const begunId = hasFailed ? (await sessions()).at(-1) : undefined
        hasFailed = !(await beginAssistance(ctl, wish, async () => begunId).catch(() => undefined))
        return !hasFailed
      },
      there: async () => {
        // The chat has only session ids, so each is looked up for its device, which is the text
        // that `write` was given. The lookups run together, and `Promise.all` keeps their order.
        const { find } = assistanceRequests(ctl)
        return (await Promise.all((await sessions()).map(find))).map((session) => session?.hostDevice ?? '')
      },
    }
  },
  'a mailbox'({ ctl }) {
    const mail = mailDirectoryOf(ctl)!
    // The label also goes into the address, so each label makes a different mailbox, and a
    // repeated try with the same label names the same one again.
    const account = { providerHint: '163', credential: 'sandboxmailcode1' }
    return {
      write: (label) =>
        mail.upsert({ ...account, label, email: `ann${label}@163.com` }).then(
          () => true,
          () => false,
        ),
      there: async () => {
        await mail.refresh()
        return (await mail.list()).map(({ label }) => label ?? '')
      },
    }
  },
}
