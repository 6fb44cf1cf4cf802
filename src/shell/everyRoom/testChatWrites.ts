/*
 * Writes tasks, results, spaces and comments in a group's workbench and reads them back. Each
 * entry sets up its own group and sends through the same classes that the app uses. `there` asks
 * the relay by path for one named column, so it shows what was stored and not what the local
 * stores believe. Where a draft is kept, `typed` shows what is still in the field after a refusal.
 */
import { keyValue } from '#platform/keyValue.ts'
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
import { group, imWrites } from './testImWrites.ts'
import type { Writes } from './testWrites.ts'

/**
 * The message writes come first, so an entry below with the same name would replace the one from
 * `imWrites`.
 */
export const chatWrites: Writes = {
  ...imWrites,
  async 'a task of a group'(who) {
    const { bench, conv, told } = await group(who)
    const task = newTaskOf(bench, '')
    return {
      async write(text) {
        task.type(text)
        await task.create({ needsResult: false, assignees: [] })
        // `create` isn't asked for its result. A refusal shows as an error in the task list of the
        // same workbench, so an empty error counts as success.
        return tasksOf(bench).snapshot().error === ''
      },
      typed: () => task.snapshot().text,
      there: () => told(`/app/im/workbench-tasks?conv=${encodeURIComponent(conv)}&state=open`, 'tasks.text'),
    }
  },
  async 'a result of a group'(who) {
    const { bench, conv, told } = await group(who)
    return {
      // The text serves as title too, because `there` compares titles.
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
    // The comment needs a result to belong to, so one is made first. If that fails, there is no id
    // and the entry can't be used.
    const { id } = (await writeResult(bench, { op: 'create', text: '计划', title: '计划' }))!
    const path = `/app/im/results?view=comments&id=${id}&conv=${encodeURIComponent(conv)}`
    // Shared with the writing below, which reports a refusal here. `write` reads its success from
    // the absence of a problem.
    const acts = new DetailActs()
    const writing = new CommentWriting({
      workbench: bench,
      id,
      acts,
      // Fits the result just created, which nothing in this entry changes afterwards.
      shownRevision: () => 1,
      readNew: async () => {},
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
    // The task must exist and be loaded before its id can be read from the open rows. The new
    // group has no other task, so the first row is this one.
    await tasks.writeTaskOp({ op: 'create', text: '订票' })
    await tasks.reload()
    const { id } = tasks.open.snapshot().rows[0]!
    const note = new TaskNote(bench, id)
    return {
      write(text) {
        // The position is the end of the text, as if it had just been typed.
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
    // Asks the relay for the results and picks the one with this id, or undefined if it is gone. A
    // correction needs the newest revision as its base.
    const readNewest = async (id: string) =>
      (await bench.api.results.list({ q: '' })).results.find((result) => result.id === id)
    const begin = (result: WorkbenchResult) =>
      new ResultDraft({
        selection: { mode: 'edit', result },
        kept: new KeptDrafts<KeptResult>({
          storage: keyValue,
          key: `test ${made.id}`,
          // Reads whatever is stored as nothing, so a new draft begins from the result it is given
          // and not from an earlier test's text.
          read: () => undefined,
          clean: (draft) => draft,
        }),
        name: made.id,
        write: (order) => writeResult(bench, order),
        readNewest,
        readVersion: bench.api.results.version,
        forgetNew: async () => {},
      })
    let draft = begin(made)
    return {
      async write(title) {
        draft.type({ title })
        const isSaved = await draft.submit()
        // After a successful save the old draft rests on an outdated revision, so the next title
        // starts from the newest one. After a refusal the draft stays, and a second attempt goes
        // on from the same base.
        if (isSaved) draft = begin((await readNewest(made.id))!)
        return isSaved
      },
      there: () => told(`/app/im/results?conv=${encodeURIComponent(conv)}&q=`, 'results.title'),
    }
  },
}
