import { OwnBots } from '#im/bots/OwnBots.ts'
import { Messaging } from '#im/data/Messaging.ts'
import { testSurroundings } from '#im/data/testSurroundings.ts'
import { Moments } from '#moments/Moments.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { askRelay } from '#relay/http/askRelay.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import type { WorkbenchResult } from '#workbench/records/result.ts'
import { CommentWriting } from '#workbench/results/detail/CommentWriting.ts'
import { DetailActs } from '#workbench/results/detail/DetailActs.ts'
import { type KeptResult, ResultDraft } from '#workbench/results/editing/ResultDraft.ts'
import { writeResult } from '#workbench/results/writeResult.ts'
import { spacesOf } from '#workbench/spaces/Spaces.ts'
import { TaskNote } from '#workbench/tasks/detail/TaskNote.ts'
import { newTaskOf } from '#workbench/tasks/NewTask.ts'
import { tasksOf } from '#workbench/tasks/Tasks.ts'
import { workbenchFor } from '#workbench/Workbench.ts'
import type { Somebody } from './testLine.ts'
import type { Writes } from './testWrites.ts'

/** The owner of a group with Lin, and what their phone knows of it. */
async function group({ ctl, told }: Somebody) {
  const made = { title: '徒步', members: ['lin'], agents: [], groupKind: 'personal' }
  const conv = String((await askRelay(ctl, 'POST', '/app/im/groups', { body: made })).ok?.conv)
  const messaging = new Messaging(signedInTo(ctl), testSurroundings(systemClock, { keyValue }))
  await messaging.chats.refreshConversations()
  const path = `/app/im/groups/${encodeURIComponent(conv)}`
  return { conv, messaging, path, told, group: messaging.groups.of(conv), bench: workbenchFor(ctl, conv) }
}

export const chatWrites: Writes = {
  async 'the name of a group'(who) {
    const { group: it, path, told } = await group(who)
    return {
      write: async (text) => (await it.renameGroupChat(text)) === undefined,
      there: () => told(path, 'title'),
    }
  },
  async 'what a group announces'(who) {
    const { group: it, path, told } = await group(who)
    return {
      write: async (text) => (await it.publishAnnouncement(text)) === undefined,
      there: () => told(path, 'announcement'),
    }
  },
  async 'a group'(who) {
    const { messaging, told } = await group(who)
    const { creation } = messaging.groups
    return {
      async write(text) {
        if (!creation.sheet.snapshot().now) creation.openGroupTypeSheet()
        creation.next()
        creation.edit({ title: text })
        if (!creation.snapshot().members.has('lin')) creation.toggleMember('lin')
        return (await creation.createGroupChat()) !== undefined
      },
      typed: () => creation.snapshot().title,
      there: () => told('/app/im/conversations?private=1&activityVersion=3', 'conversations.title'),
    }
  },
  async 'a to-do of a group'(who) {
    const { conv, messaging, told } = await group(who)
    const todos = messaging.todos.of(conv)
    return {
      write: async (text) => (await todos.add({ text, dueAt: 0, repeat: '', remind: [] })) === undefined,
      there: () => told(`/app/im/todos?conv=${encodeURIComponent(conv)}`, 'todos.text'),
    }
  },
  async 'a bot'({ ctl, told }) {
    const bots = new OwnBots(signedInTo(ctl))
    await bots.load()
    return {
      /** The token of one that is there can't be seen any more, so it gets another. */
      async write(name) {
        await bots.load()
        const known = bots.snapshot().bots?.find((bot) => bot.name === name)
        return known ? bots.rotateToken(known) : bots.create(name)
      },
      there: () => told('/app/im/bots', 'bots.name'),
    }
  },
  async 'a comment on a post'(who) {
    const { messaging, told } = await group(who)
    const { id } = who.control({ action: 'moment', from: who.ctl.username, text: '早安' })
    const moments = new Moments(messaging, undefined, () => {})
    const post = moments.postOf(id!)
    await post.load()
    const comment = moments.commentOn('post')
    return {
      async write(text) {
        const [known] = post.snapshot().posts
        comment.open(known!)
        comment.write(text)
        await comment.send()
        return comment.bar.snapshot().now === undefined
      },
      typed: () => comment.snapshot().text,
      there: () => told(`/app/im/moments/one?id=${id}`, 'moment.comments.text'),
    }
  },
  async 'a task of a group'(who) {
    const { bench, conv, told } = await group(who)
    const task = newTaskOf(bench, '')
    return {
      async write(text) {
        task.type(text)
        await task.create({ needsResult: false, assignees: [] })
        return tasksOf(bench).snapshot().error === ''
      },
      typed: () => task.snapshot().text,
      there: () => told(`/app/im/workbench-tasks?conv=${encodeURIComponent(conv)}&state=open`, 'tasks.text'),
    }
  },
  async 'a result of a group'(who) {
    const { bench, conv, told } = await group(who)
    return {
      write: (text) =>
        writeResult(bench, { op: 'create', text, title: text }).then(
          () => true,
          () => false,
        ),
      there: () => told(`/app/im/results?conv=${encodeURIComponent(conv)}&q=`, 'results.title'),
    }
  },
  async 'a space of a workbench'(who) {
    const { bench, conv, told } = await group(who)
    const spaces = spacesOf(bench)
    await spaces.refresh()
    return {
      write: (name) =>
        spaces.write({ op: 'create', name, icon: 'home' }).then(
          () => true,
          () => false,
        ),
      there: () => told(`/app/im/workbenches?conv=${encodeURIComponent(conv)}`, 'workbenches.name'),
    }
  },
  async 'a comment on a result'(who) {
    const { bench, conv, told } = await group(who)
    const { id } = (await writeResult(bench, { op: 'create', text: '计划', title: '计划' }))!
    const path = `/app/im/results?view=comments&id=${id}&conv=${encodeURIComponent(conv)}`
    const acts = new DetailActs()
    const writing = new CommentWriting({
      workbench: bench,
      id,
      acts,
      shownRevision: () => 1,
      onPosted: () => {},
    })
    return {
      async write(text) {
        writing.draft.editDraft(text, text.length)
        await writing.send()
        return acts.snapshot().problem === undefined
      },
      typed: () => writing.draft.snapshot().draft,
      there: () => told(path, 'comments.text'),
    }
  },
  async 'a word about a task'(who) {
    const { bench, conv, told } = await group(who)
    const tasks = tasksOf(bench)
    tasks.subscribe(() => {})
    await tasks.writeTaskOp({ op: 'create', text: '订票' })
    await tasks.reload()
    const { id } = tasks.open.snapshot().rows[0]!
    const note = new TaskNote(bench, id)
    return {
      write(text) {
        note.draft.editDraft(text, text.length)
        return note.send()
      },
      typed: () => note.draft.snapshot().draft,
      there: () =>
        told(
          `/app/im/workbench-tasks?conv=${encodeURIComponent(conv)}&id=${id}&view=replies`,
          'comments.text',
        ),
    }
  },
  async 'a correction of a result'(who) {
    const { bench, conv, told } = await group(who)
    const made = (await writeResult(bench, { op: 'create', text: '计划', title: '计划' }))!
    const readNewest = async (id: string) =>
      (await bench.api.results.list({ q: '' })).results.find((result) => result.id === id)
    const begin = (result: WorkbenchResult) =>
      new ResultDraft({
        selection: { mode: 'edit', result },
        kept: new KeptDrafts<KeptResult>({
          storage: keyValue,
          key: `test ${made.id}`,
          read: () => undefined,
          clean: (draft) => draft,
        }),
        name: made.id,
        write: (order) => writeResult(bench, order),
        readNewest,
      })
    let draft = begin(made)
    return {
      async write(title) {
        draft.type({ title })
        const isSaved = await draft.submit()
        if (isSaved) draft = begin((await readNewest(made.id))!)
        return isSaved
      },
      there: () => told(`/app/im/results?conv=${encodeURIComponent(conv)}&q=`, 'results.title'),
    }
  },
}
