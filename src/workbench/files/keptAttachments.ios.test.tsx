/*
 * Checks on a played iPhone that attachments chosen for a draft outlast the end of the app, and
 * that they are dropped once they have been sent. Each call of `start` makes a new workbench over
 * the same storage, which is how a test ends the app and opens it again. Files are kept under the
 * name of their draft, and `left` reads back what a further start would be given. As keeping
 * happens in the background, the tests poll for it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

/**
 * Has to run before the imports below, which is why they are dynamic.
 */
const phone = playPhone('ios', '?items=30')
const { exportOptionsFor } = await import('#media/picker/options/pickerOptions.ts')
const { assistantThreadsOf } = await import('../assistant/AssistantThreads.ts')
const { openResult } = await import('../results/detail/OpenResult.ts')
const { comment, testRelay, weekly } = await import('../results/detail/testRelay.ts')
const { peopleOf } = await import('../people/People.ts')
const { readResultComment } = await import('../records/comment.ts')
const { keepWords } = await import('../discussion/KeptNotes.ts')
const { spacesOf } = await import('../spaces/Spaces.ts')
const { OpenTask } = await import('../tasks/detail/OpenTask.ts')
const { newTaskOf } = await import('../tasks/NewTask.ts')
const { tasksOf } = await import('../tasks/Tasks.ts')
const { attachmentFrom } = await import('./draftAttachment.ts')
const { forgetAttachments, keepAttachments } = await import('./keptAttachments.ts')

type Workbench = ReturnType<typeof testRelay>['workbench']

/**
 * Held before the stub takes its place, or the stub would call itself for addresses that the phone
 * doesn't know.
 */
const wholeFetch = fetch
vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
  const found = await phone.addresses.find(String(request[0]))
  return found ? new Response(found) : wholeFetch(...request)
})

const photo = { ...phone.photos.all('image')[0]!, exportOptions: exportOptionsFor(true, 'ios') }
const spoken = new File(['hm'], 'voice.m4a', { type: 'audio/mp4' })

/** A photo of the album and a recording; the relay has them as "f-0" and "f-1". */
async function chosen() {
  // The two take different ways: the photo is fetched from the album again, while the recording is
  // a `File` and becomes an attachment as it is.
  const items = [photo, spoken].map((origin) => attachmentFrom({ httpAuth: () => null }, origin))
  // The upload is replaced, so no relay is needed and the ids follow the order: the photo is
  // "f-0", the recording "f-1".
  return (await Promise.all(items)).map((item, at) => ({ ...item, upload: async () => `f-${at}` }))
}

/**
 * The upload never settles, as if the app ended while it was still under way.
 */
const waitingForLine = <Item,>(item: Item) => ({ ...item, upload: () => new Promise<string>(() => {}) })

/** The app as it starts on the phone. */
function start() {
  const relay = testRelay()
  relay.workbench.files.gallery = chosen
  return relay
}

/** What the next start would find. */
async function left(draft: string) {
  const restore = vi.fn()
  // Joins the draft with no rows of its own, so whatever reaches `restore` comes from storage.
  await keepAttachments(start().workbench, draft, { rows: () => [], subscribe: () => () => {}, restore })
  // Flattens calls, arguments and lists into single rows, each told as kind, whether it has a
  // thumb, and the relay's id. If `restore` was never called, the result is empty.
  return restore.mock.calls.flat(2).map(({ id, item }) => [item.kind, item.thumb !== undefined, id])
}

// Storage outlasts a single test, so what the one before has kept must go first.
beforeEach(() => forgetAttachments({ username: 'lin' }))

// Each row has a name, the draft's key and a way to choose files. The keys "new task " and
// "assistant " end in a space because the id of the default space, which would follow, is empty.
test.each<[string, string, (workbench: Workbench) => Promise<unknown>]>([
  ['a new task', 'new task ', (workbench) => newTaskOf(workbench, '').files.pick()],
  ['a note to a task', 'wb-1', (workbench) => new OpenTask(workbench, 'wb-1').note.files.pick()],
  [
    'a comment on a result',
    'r1',
    async (workbench) => openResult(workbench, weekly).add((await chosen()).map(waitingForLine)),
  ],
  [
    'a question to the assistant',
    'assistant ',
    async (workbench) => {
      const { uploads } = assistantThreadsOf(workbench).of('').images
      void uploads.add((await chosen()).map(waitingForLine))
    },
  ],
])('what was chosen for %s is still there after the app has ended', async (_, draft, choose) => {
  await choose(start().workbench)
  // Neither has an id, as nothing was uploaded. The recording counts as a file and has no thumb,
  // since thumbs are made for pictures.
  await expect
    .poll(() => left(draft))
    .toEqual([
      ['image', true, undefined],
      ['file', false, undefined],
    ])
})

test('a recording that was on its way to a discussion when the app ended can be sent by the next start', async () => {
  const [, recording] = await chosen()
  // Not awaited, as its upload never ends.
  void openResult(start().workbench, weekly).record(waitingForLine(recording!))
  await expect.poll(() => left('r1')).toHaveLength(1)
  // This start has sent nothing itself, so the row it shows can only come from storage.
  const { uploads } = openResult(start().workbench, weekly).writing
  await expect.poll(() => uploads.rows()).toMatchObject([{ item: { name: 'voice.m4a' } }])
})

test('files of a task that was made just before the app ended aren’t offered for the next one', async () => {
  const { files } = newTaskOf(start().workbench, '')
  await files.pick()
  await files.upload()
  // The key 2 is the place of the id in what `left` gives. Both files now have one, which is what
  // a sent task can be compared by.
  await expect.poll(() => left('new task ')).toMatchObject([{ 2: 'f-0' }, { 2: 'f-1' }])
  const { answers, workbench } = start()
  // The next start learns of a task that carries both ids, so the kept files are known to have
  // gone with it.
  answers.undefined = () => ({ tasks: [{ id: 'wb-1', attachments: [{ fileId: 'f-0' }, { fileId: 'f-1' }] }] })
  newTaskOf(workbench, '').subscribe(() => {})
  tasksOf(workbench).subscribe(() => {})
  await expect.poll(() => left('new task ')).toEqual([])
})

test('files that were chosen for a space that is gone by the next start wait in the default one, as their words do', async () => {
  await newTaskOf(start().workbench, 'trip').files.pick()
  await expect.poll(() => left('new task trip')).toHaveLength(2)
  const { answers, workbench } = start()
  // The answer has the default space alone, so "trip" is gone.
  answers.undefined = () => ({ workbenches: [{ id: '' }] })
  // The words are kept under the same key as the files, so both have to move.
  keepWords(workbench, 'new task trip', '订票')
  await spacesOf(workbench).refresh()
  const home = newTaskOf(workbench, '')
  home.subscribe(() => {})
  // The words are there at once, while the files take a while to be read.
  expect(home.snapshot().text).toBe('订票')
  await expect.poll(() => home.files.rows()).toHaveLength(2)
  await expect.poll(() => left('new task ')).toHaveLength(2)
  // They have moved rather than been copied, or they would turn up twice.
  expect(await left('new task trip')).toEqual([])
})

test('so do pictures for the assistant', async () => {
  void assistantThreadsOf(start().workbench)
    .of('trip')
    .images.uploads.add(await chosen())
  await expect.poll(() => left('assistant trip')).toHaveLength(2)
  const { answers, workbench } = start()
  answers.undefined = () => ({ workbenches: [{ id: '' }] })
  await spacesOf(workbench).refresh()
  const { of, takeOver } = assistantThreadsOf(workbench)
  // The thread of the lost space is opened first, so there is something for `takeOver` to move.
  of('trip')
  takeOver()
  // The array's length counts in this match: of the two that were kept, one row arrives, and it is
  // the photo.
  await expect.poll(() => of('').images.uploads.rows()).toMatchObject([{ item: { kind: 'image' } }])
  await expect.poll(() => left('assistant trip')).toEqual([])
})

/**
 * Makes a new task at each call, so a test that picks and then uploads must hold on to one note.
 */
const noteOf = (workbench: Workbench) => new OpenTask(workbench, 'wb-1').note
const commentOf = (workbench: Workbench) => openResult(workbench, weekly).writing

// The two kinds of discussion, a task's and a result's, go through the same steps; they differ in
// the draft's key and in how files get into it.
test.each([
  {
    draft: 'wb-1',
    writing: noteOf,
    async upload(workbench: Workbench) {
      const { files } = noteOf(workbench)
      await files.pick()
      await files.upload()
    },
  },
  {
    draft: 'r1',
    writing: commentOf,
    upload: async (workbench: Workbench) => commentOf(workbench).uploads.add(await chosen()),
  },
])('nor are those that stand in a discussion by then: $draft', async ({ draft, upload, writing }) => {
  await upload(start().workbench)
  await expect.poll(() => left(draft)).toMatchObject([{ 2: 'f-0' }, { 2: 'f-1' }])
  const { workbench } = start()
  const me = { kind: 'human', id: 'p1', self: true }
  // Gives the members outright, with the user among them, so that the look below doesn't depend on
  // loading people.
  vi.spyOn(peopleOf(workbench), 'snapshot').mockReturnValue({ members: [me] } as never)
  const attachments = [{ fileId: 'f-0' }, { fileId: 'f-1' }]
  // The comment carries the ids of both kept files, which shows that they were sent, so the draft
  // has to let go of them.
  writing(workbench).look([readResultComment(comment('a', { attachments }))!])
  await expect.poll(() => left(draft)).toEqual([])
})
