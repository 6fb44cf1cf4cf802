/*
 * Changes to things that already exist: names, the group of a colleague, a question, the assignee
 * of a task. An entry first makes or looks up its target, so that `write` has something to change,
 * and returns `write` together with `there`. The first goes through the app's own drafts, books
 * and stores, and the second asks the relay or the computer afresh, so it doesn't depend on what
 * the phone believes. Where only two values can be chosen, `inTurn` translates between the free
 * text of the test and their ids.
 */
import { ProfileDraft } from '#colleagues/editor/ProfileDraft.ts'
import { GroupBook } from '#colleagues/groups/GroupBook.ts'
import { KnowledgePairs } from '#hosts/knowledge/KnowledgePairs.ts'
import { knowledgeBaseScope } from '#hosts/knowledge/knowledgeBaseScope.ts'
import { readLibraries, readQa } from '#hosts/knowledge/knowledgeRecords.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { spacesOf } from '#workbench/spaces/Spaces.ts'
import { tasksOf } from '#workbench/tasks/Tasks.ts'
import { workbenchFor } from '#workbench/Workbench.ts'
import type { Somebody } from './testLine.ts'
import { inTurn } from './testOfficeWrites.ts'
import type { Writes } from './testWrites.ts'

async function firstColleague(ctl: Somebody['ctl']) {
  const roster = rosterFor(ctl)
  await roster.refreshColleagueList()
  return roster.snapshot().rows[0]!
}

/** What people change about those who work for them. */
export const workWrites: Writes = {
  // One draft serves every call of `write`, so another try goes on from the draft that failed
  // instead of starting anew. Only the answer 'all' counts as done; any other outcome of `save` is
  // told as a failure.
  async 'another name for a colleague'({ ctl, told }) {
    const target = { kind: 'edit', colleague: await firstColleague(ctl) } as const
    const draft = new ProfileDraft(ctl, target, rosterFor(ctl), async () => false)
    draft.open()
    draft.meetHosts(ctl.hosts)
    return {
      async write(name) {
        draft.edit({ name })
        return (await draft.save()) === 'all'
      },
      there: () => told('/app/colleagues', 'colleagues.name'),
    }
  },
  // The group is created before `write` is handed out, so its creation isn't among the tried
  // changes. `rename` gets the group from the snapshot of that moment, not one remembered from the
  // start.
  async 'another name for a group of colleagues'({ ctl, told }) {
    const book = new GroupBook(ctl, 'col-mia', [], '')
    await book.create('设计')
    return {
      write: (name) => book.rename(book.snapshot().groups[0]!, name),
      there: () => told('/app/colleague-groups', 'groups.name'),
    }
  },
  async 'the group of a colleague'({ ctl, told }) {
    const { id } = await firstColleague(ctl)
    const book = new GroupBook(ctl, id, [], '')
    for (const name of ['设计', '销售']) await book.create(name)
    const [one, other] = book.snapshot().groups
    // `choose` turns a text into one of the two group ids, and `textOf` turns the ids that the
    // relay reports back into texts, so the caller can compare texts as it does for names.
    const turns = inTurn(one!.id, other!.id)
    return {
      write(text) {
        book.choose(turns.choose(text))
        return book.save()
      },
      there: async () => (await told('/app/colleagues', 'colleagues.groupId')).map(turns.textOf),
    }
  },
  // The pair is remembered by its id, because its question is the very thing that changes. Each
  // save looks up the current pair by that id and passes it along, which makes it a change of this
  // pair rather than a new one.
  async 'another question'({ ctl }) {
    const call = knowledgeBaseScope(ctl, ctl.hosts[0]!.device)
    const [{ id: kbId } = { id: '' }] = readLibraries(await call('kb.list')).libraries
    const pairs = new KnowledgePairs(call, kbId, (name) => name)
    await pairs.save({ question: '几点开门？', answer: '八点' })
    const { id } = pairs.snapshot().pairs!.find(({ question }) => question === '几点开门？')!
    return {
      write: (question) =>
        pairs.save(
          { question, answer: '八点' },
          pairs.snapshot().pairs!.find((pair) => pair.id === id),
        ),
      there: async () => readQa(await call('kb.qaList', { kbId })).map(({ question }) => question),
    }
  },
  async 'another name for a space'({ ctl, order, told }) {
    const conv = order('busyWorkbench').conv!
    const spaces = spacesOf(workbenchFor(ctl, conv))
    await spaces.refresh()
    // The renamed space is the first that isn't the default one; there has to be one, or reading
    // `id` throws.
    const { id } = spaces.snapshot().spaces.find(({ isDefault }) => !isDefault)!
    return {
      write: (name) =>
        spaces.write({ op: 'rename', id, name, icon: 'home' }).then(
          () => true,
          () => false,
        ),
      there: () => told(`/app/im/workbenches?conv=${encodeURIComponent(conv)}`, 'workbenches.name'),
    }
  },
  async 'who does a task'({ ctl, order, told }) {
    const conv = order('busyWorkbench').conv!
    const tasks = tasksOf(workbenchFor(ctl, conv))
    tasks.subscribe(() => {})
    await tasks.reload()
    const taskCalled = (name: string) => tasks.open.snapshot().rows.find(({ text }) => text === name)!
    const { id } = taskCalled('订下周的会议室')
    // The two people to choose from are the assignees of another task, so 盘点库存 needs at least two
    // assignments. The task that changes hands is 订下周的会议室.
    const [one, other] = taskCalled('盘点库存').assignments.map(({ assignee }) => assignee.id)
    const turns = inTurn(one!, other!)
    const path = `/app/im/workbench-tasks?conv=${encodeURIComponent(conv)}&id=${id}`
    return {
      async write(text) {
        const assignee = { kind: 'human', id: turns.choose(text) } as const
        // The revision is read anew for each try and sent with the change, so a try after an
        // earlier change goes out with the revision that the store holds by then.
        const { revision } = tasks.find(id)!
        return tasks.writeTaskOp({ op: 'assign', id, revision, assignee })
      },
      there: async () => (await told(path, 'task.assignee.id')).map(turns.textOf),
    }
  },
}
