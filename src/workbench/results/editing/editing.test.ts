/*
 * Checks how written results become orders and what happens to the words when sending fails, the
 * app restarts, another window writes or another person saves first. The tables at the top call
 * the pure functions directly. The later tests drive either a bare `ResultDraft` with mocked
 * parts, or the whole path through `resultEditingOf` to a test relay. A restart or a second window
 * is a new workbench over the same storage.
 */
import { expect, test, vi } from 'vitest'
import { WorkbenchError } from '../../api/workbenchRequest.ts'
import { keptNotesOf } from '../../discussion/KeptNotes.ts'
import type { ResultOrder, WorkbenchResult } from '../../records/result.ts'
import { spacesOf } from '../../spaces/Spaces.ts'
import { TaskNote } from '../../tasks/detail/TaskNote.ts'
import { newTaskOf } from '../../tasks/NewTask.ts'
import { Workbench } from '../../Workbench.ts'
import { openResult } from '../detail/OpenResult.ts'
import { refuse, testRelay } from '../detail/testRelay.ts'
import { keptResultsOf } from './keptResults.ts'
import { canSave, newerWords, orderFor, ResultDraft, type ResultSelection } from './ResultDraft.ts'
import { resultEditingOf } from './ResultEditing.ts'

/**
 * The same sentence as stored and as the dialog shows it: of the address only the host is left. An
 * order must contain the first although the user has edited the second.
 */
const signed = '照片在 https://files.example.cn/a.zip?sign=1&token=9f2c，密码见公告。'
const shown = '照片在 files.example.cn，密码见公告。'

/**
 * Revision 3 ties in with `open`, whose `readVersion` knows that version alone.
 */
const stored: WorkbenchResult = {
  id: 'r1',
  conv: 'g:1',
  revision: 3,
  kind: 'text',
  title: '照片',
  text: signed,
  createdBy: 'lin',
  createdName: '',
  createdAt: 1,
  updatedAt: 1,
  workbenchId: '',
}
const editing: ResultSelection = { mode: 'edit', result: stored }
const creating: ResultSelection = { mode: 'create' }

// A blank title is left out of a new result. An address that was shown shortened is whole again
// beside a corrected word, but doesn't come back once the user has removed it.
test.each<[string, ResultSelection, { title: string; text: string }, ResultOrder]>([
  ['a note without a title', creating, { title: ' ', text: 'a' }, { op: 'create', text: 'a' }],
  [
    'a note for the space that was shown',
    { mode: 'create', workbenchId: 's1' },
    { title: '周报', text: 'a' },
    { op: 'create', title: '周报', text: 'a', workbenchId: 's1' },
  ],
  [
    'a corrected word beside a signed link',
    editing,
    { title: '照片', text: shown.replace('照片', '相片') },
    { op: 'edit', id: 'r1', revision: 3, title: '照片', text: signed.replace('照片', '相片') },
  ],
  [
    'a link that the user has taken out',
    editing,
    { title: '照片', text: '没有了' },
    { op: 'edit', id: 'r1', revision: 3, title: '照片', text: '没有了' },
  ],
  [
    'a deletion',
    { mode: 'delete', result: stored },
    { title: '', text: '' },
    { op: 'delete', id: 'r1', revision: 3 },
  ],
])('the relay is told %s', (_, selection, typed, order) => expect(orderFor(selection, typed)).toEqual(order))

const file = { ...stored, attachment: { fileId: 'f', name: 'a.pdf', size: 1 } }

// The title limit counts code points: 160 of these emoji are 320 UTF-16 units and still fit, while
// 161 don't. A file makes the text optional, though not the title.
test.each<[string, ResultSelection, { title: string; text: string }, boolean]>([
  ['a new text', creating, { title: '', text: 'a' }, true],
  ['nothing but a title', creating, { title: 'a', text: ' ' }, false],
  ['160 emoji as a title', creating, { title: '😀'.repeat(160), text: 'a' }, true],
  ['161 of them', creating, { title: '😀'.repeat(161), text: 'a' }, false],
  ['more than 20000 characters', creating, { title: '', text: '字'.repeat(20_001) }, false],
  ['a text without its title', editing, { title: '', text: 'a' }, false],
  ['a file without words', { mode: 'edit', result: file }, { title: 'a', text: '' }, true],
])('%s can be saved: %s', (_, selection, typed, can) => expect(canSave(selection, typed)).toBe(can))

/**
 * The fixed name 'r' lets a second draft over the same storage find what the first one kept. By
 * default writing succeeds and there is no newest version; tests override single calls.
 */
function open(selection: ResultSelection, { workbench } = testRelay()) {
  const write = vi.fn(async (_: ResultOrder) => {})
  const readNewest = vi.fn(async (_: string): Promise<WorkbenchResult | undefined> => undefined)
  const readVersion = async (_: string, revision: number) => (revision === 3 ? stored : undefined)
  const kept = keptResultsOf(workbench)
  const parts = { selection, kept, name: 'r', write, forgetNew: async () => {}, readNewest, readVersion }
  return { write, readNewest, draft: new ResultDraft(parts) }
}

/** The same phone, with the app started anew. */
const restarted = ({ workbench: { conv, signIn, surroundings } }: ReturnType<typeof testRelay>) => ({
  ...testRelay(),
  workbench: new Workbench(signIn, conv, surroundings),
})

test('what is typed outlives a refusal, a closed dialog and the app', async () => {
  const relay = testRelay()
  const { draft, write } = open(editing, relay)
  expect(draft.snapshot().text).toBe(shown)
  draft.type({ text: `${shown}！` })
  // The text '409' is no status. As this isn't a `WorkbenchError`, the draft treats it as a plain
  // failure and doesn't look for a newer version.
  write.mockRejectedValueOnce(new Error('409'))
  expect(await draft.submit()).toBe(false)
  expect(draft.snapshot()).toMatchObject({ hasFailed: true, isBusy: false, text: `${shown}！` })
  // A promise that never settles stands for an app closed while sending. The kept words are
  // dropped only after an answer, so they must still be there.
  write.mockReturnValueOnce(new Promise(() => {}))
  void draft.submit()
  // No wait is needed, since `submit` resets the flag before its first await.
  expect(draft.snapshot().hasFailed).toBe(false)
  const again = open(editing, restarted(relay))
  expect(again.draft.snapshot().text).toBe(`${shown}！`)
  expect(await again.draft.submit()).toBe(true)
  // The save above dropped the kept words, so the dialog shows the stored text again.
  expect(open(editing, restarted(relay)).draft.snapshot().text).toBe(shown)
})

/**
 * The least that the four kinds of drafts have in common, so that one test can run over all of
 * them.
 */
interface Form {
  subscribe: (listener: () => void) => () => void
  typed: () => string
  type: (text: string) => void
  send: () => Promise<unknown>
}

test.each<[string, (workbench: Workbench) => Form]>([
  [
    'a new result',
    (workbench) => {
      // These can be taken off the draft because `type` and `submit` are arrow functions and keep
      // their `this`.
      const { subscribe, snapshot, submit, type } = open(creating, { ...testRelay(), workbench }).draft
      return { subscribe, typed: () => snapshot().text, type: (text) => type({ text }), send: submit }
    },
  ],
  [
    'a new task',
    (workbench) => {
      const { create, subscribe, snapshot, type } = newTaskOf(workbench, '')
      const send = () => create({ needsResult: false, assignees: [] })
      return { subscribe, typed: () => snapshot().text, type, send }
    },
  ],
  [
    'a word about a task',
    (workbench) => {
      const { draft, follow, send } = new TaskNote(workbench, 'wb-1')
      const type = (text: string) => draft.editDraft(text, text.length)
      return { subscribe: follow, typed: () => draft.snapshot().draft, type, send }
    },
  ],
  [
    'a comment',
    (workbench) => {
      const { draft, follow, send } = openResult(workbench, stored).writing
      const type = (text: string) => draft.editDraft(text, text.length)
      return { subscribe: follow, typed: () => draft.snapshot().draft, type, send }
    },
  ],
])('%s that another window writes on, or sends, isn’t left as it was in this one', async (_, openIn) => {
  const relay = testRelay()
  // Answers requests that have neither a view nor an op.
  relay.answers.undefined = () => ({ task: { id: 'wb-1', revision: 1 } })
  const windows = [relay.workbench, restarted(relay).workbench] as const
  const [here, there] = [openIn(windows[0]), openIn(windows[1])]
  here.type('周报')
  // The result draft follows the kept words only while somebody listens, as it subscribes to them
  // in `whileHeard`.
  here.subscribe(() => {})
  const seen = ['周报写完了', ''].map((text) => {
    there.type(text)
    for (const kept of [keptNotesOf, keptResultsOf]) kept(windows[0]).has('')
    return here.typed()
  })
  // The empty text counts as untouched in the other window and drops the kept words, so this
  // window has to fall back to an empty field.
  expect(seen).toEqual(['周报写完了', ''])
  expect(openIn(windows[0]).typed()).toBe('')

  here.type('周报')
  const sending = here.send()
  // Typed between sending and the answer. What is kept then differs from what was sent, so success
  // must not discard it.
  there.type('周报写完了')
  await sending
  expect(openIn(restarted(relay).workbench).typed()).toBe('周报写完了')
})

test('what was given up after a lost answer is another result when it is written again', async () => {
  const { answers, askedFor, workbench } = testRelay()
  // No status means no answer, so the relay may have taken the order all the same.
  answers.create = () => refuse()
  const editing = resultEditingOf(workbench)
  // Each round sends twice and then gives up the words, which makes four requests.
  for (let week = 0; week < 2; week++) {
    editing.create()
    const draft = editing.writing.snapshot().now!.what
    draft.type({ text: '周报' })
    await draft.submit()
    await draft.submit()
    draft.discard()
  }
  // The first two come from one round and must share an id, so that a repeat can be told from a
  // new result. The third opens the next round, after `discard`, and needs another id.
  const [first, again, later] = askedFor('create').map(({ requestId }) => requestId)
  expect([again === first, later === first]).toEqual([true, false])
})

test('whoever corrects what an AI has written doesn’t see the folders of its computer', async () => {
  const { answers, askedFor, workbench } = testRelay()
  answers.edit = () => ({ result: stored })
  const editing = resultEditingOf(workbench)
  editing.edit({ ...stored, text: `[周报.md](/Users/demo/周报.md) ${signed}` })
  const draft = editing.writing.snapshot().now!.what
  // The link to a folder has become its bare label, and the address is shortened as usual.
  expect(draft.snapshot().text).toBe(`周报.md ${shown}`)
  draft.type({ text: `新${draft.snapshot().text}` })
  await draft.submit()
  // The address is restored but the folder isn't: the path was removed before the draft got the
  // result, so there is nothing to restore it from.
  expect(askedFor('edit')).toMatchObject([{ text: `新周报.md ${signed}` }])
})

test('a result for a space that somebody has deleted meanwhile is written and saved in the default one', async () => {
  const { answers, askedFor, workbench } = testRelay()
  let workbenches = [{ id: '' }, { id: 'trip' }]
  // The function reads the variable at each call, so assigning a shorter list below deletes the
  // space for the next refresh.
  answers.undefined = () => ({ workbenches, results: [] })
  const spaces = spacesOf(workbench)
  await spaces.refresh()
  spaces.choose('trip')
  const editing = resultEditingOf(workbench)
  const open = () => {
    editing.create()
    return editing.writing.snapshot().now!.what
  }
  const draft = open()
  draft.type({ text: '计划' })
  workbenches = [{ id: '' }]
  await spaces.refresh()
  // The words were kept as 'new trip'. With that space gone and no draft in the default one, a new
  // dialog finds them there.
  expect(open().snapshot().text).toBe('计划')
  // This is the first draft, whose selection still names 'trip'; the space is replaced as the
  // order goes out.
  await draft.submit()
  expect(askedFor('create')).toMatchObject([{ text: '计划', workbenchId: '' }])
  expect(open().snapshot().text).toBe('')
})

test('of two people who correct one result the second has their own words beside the new ones', async () => {
  const relay = testRelay()
  const theirs = { ...stored, revision: 4, title: '新标题', text: '新的' }
  const { draft, readNewest, write } = open(editing, relay)
  draft.type({ text: `${shown}我的` })
  // The text is touched, but the version is still the one the user began with.
  expect(newerWords(draft.snapshot())).toBeUndefined()
  // Here the status is a real 409, which makes the draft read the newest version.
  write.mockRejectedValueOnce(new WorkbenchError('内容已被其他人修改', 409))
  readNewest.mockResolvedValueOnce(theirs)
  await draft.submit()
  const seen = ({ draft }: Pick<ReturnType<typeof open>, 'draft'>) => {
    const { text, title } = draft.snapshot()
    return [title, text, newerWords(draft.snapshot())?.text]
  }
  // What the second one has left alone is as the first has it now.
  expect(seen({ draft })).toEqual(['新标题', `${shown}我的`, '新的'])

  // A conflict that could be shown as newer words isn't reported as a failure as well; the error
  // below, without a status, is.
  expect(draft.snapshot().hasFailed).toBe(false)
  write.mockRejectedValueOnce(new WorkbenchError('网络错误'))
  await draft.submit()
  expect(draft.snapshot().hasFailed).toBe(true)

  // The kept words remember that they were begun over revision 3, so the notice about newer words
  // returns after a restart.
  const again = open({ mode: 'edit', result: theirs }, restarted(relay))
  expect(seen(again)).toEqual(['新标题', `${shown}我的`, '新的'])
  await again.draft.submit()
  // Their version lacks the address that the second one's words have.
  const order = { op: 'edit', id: 'r1', revision: 4, title: '新标题', text: `${signed}我的` }
  // Revision 4 has no address to restore from, so the draft reads revision 3, over which the words
  // were begun, and takes it from there.
  expect(again.write).toHaveBeenCalledWith(order)
  expect(open({ mode: 'edit', result: theirs }, restarted(relay)).draft.snapshot().text).toBe('新的')
})
