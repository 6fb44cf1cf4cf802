import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { OutgoingFiles } from '../files/OutgoingFiles.ts'
import { memoryFiles } from '../files/testFiles.ts'
import { ChatComposer } from './ChatComposer.ts'
import { composerDraftKey, forgetChatDrafts } from './composerDrafts.ts'
import { splitPastedItems } from './splitPastedItems.ts'

const relay = 'https://relay.example.org'
const quote = { seq: 5, sender: 'lin', excerpt: '到哪了' }

let store: ReturnType<typeof memoryKeyValue>
let kept: ReturnType<typeof memoryFiles>
let notices: string[]
beforeEach(() => {
  store = memoryKeyValue()
  kept = memoryFiles()
  notices = []
})

const open = (conversation = 'd:1', at = relay, account = 'ann') =>
  new ChatComposer(
    { account, conversation, relay: at },
    { store, files: new OutgoingFiles(kept, account), notify: (text) => notices.push(text) },
  )
const textOf = (composer: ChatComposer) => composer.snapshot().text

test('each conversation keeps what is written in it, for each relay; all official ones are the same', () => {
  const [official, other] = relayNodes.map(({ ws }) => ws)
  open('d:1', official).write(' 等我 ')
  open('d:2').write('好')
  open('d:2').setQuoteDraft(quote)
  expect([open('d:1', other), open('d:1'), open('d:2'), open('d:2', relay, 'bob')].map(textOf)).toEqual([
    ' 等我 ',
    '',
    '好',
    '',
  ])
  expect(open('d:2').snapshot().quoteDraft).toEqual(quote)
  forgetChatDrafts({ username: 'ann' }, store)
  expect(store.keys()).toEqual([])
})

test.each([
  ['with a query', 'https://relay.example.org/?token=1'],
  ['with a sign-in', 'https://ann:secret@relay.example.org'],
  ['that is none', 'relay'],
])('a relay address %s names no draft', (_, address) => {
  expect(composerDraftKey({ account: 'ann', relay: address, conversation: 'd:1' })).toBeUndefined()
  const composer = open('d:1', address)
  composer.write('好')
  expect([textOf(composer), store.keys()]).toEqual(['好', []])
})

test('a draft that the phone has no room for says so, until it fits', () => {
  const composer = open()
  const full = vi.spyOn(store, 'set').mockReturnValue(false)
  composer.write('好长的一段话')
  expect(composer.snapshot().isUnsafe).toBe(true)
  full.mockRestore()
  composer.write('好')
  expect(composer.snapshot().isUnsafe).toBe(false)
})

test('a draft of an earlier version is taken over once', () => {
  store.set('tovra.im.draft.ann.d:1', '老草稿')
  expect([open(), open(), open('d:1', 'https://other.example.org')].map(textOf)).toEqual([
    '老草稿',
    '老草稿',
    '',
  ])
  open().write('')
  expect(store.keys()).toEqual([])
})

test('of too many or too large files only those go along that may', () => {
  const composer = open()
  const many = (count: number, name: string) =>
    Array.from({ length: count }, (_, at) => new File([''], `${at}${name}`))
  composer.addToAttachmentTray([...many(100, '.png'), ...many(6, '.mp4')])
  const huge = new File([''], 'film.mov')
  Object.defineProperty(huge, 'size', { value: 3 * 1024 ** 3 + 1 })
  composer.addToAttachmentTray([huge])
  expect(composer.snapshot().files).toHaveLength(99 + 5)
  expect(notices).toEqual(['图片一次最多 99', '文件一次最多 5', 'film.mov: 文件超过 3GB —— 先压缩或分卷'])
})

test('what comes of a choice isn’t wanted any more once the files were cleared', async () => {
  const composer = open()
  const [early, late] = [composer.choose(), composer.choose()]
  early([new File(['a'], 'a.pdf')])
  composer.clearFiles()
  late([new File(['b'], 'b.pdf')])
  expect([composer.snapshot().files, await kept.keys(), store.keys()]).toEqual([[], [], []])
})

test('two windows write one draft, and neither loses the files of the other', async () => {
  const [one, other] = [open(), open()]
  one.addToAttachmentTray([new File(['a'], 'a.pdf')])
  other.write('给你')
  one.follow()
  expect(textOf(one)).toBe('给你')
  other.consumeSentText(other.take())
  one.follow()
  expect([textOf(one), textOf(other)]).toEqual(['', ''])
  const next = open()
  await next.ready
  expect(next.snapshot().files).toMatchObject([{ file: { name: 'a.pdf' } }])
})

test('files in a paste go along with the text, a paste without any is left to the field', () => {
  const paste = (text: string, ...files: File[]) => splitPastedItems(files, text)
  const [image, table] = [new File([''], 'a.png', { type: 'image/png' }), new File([''], 'a.csv')]
  expect(paste('看', image, table)).toEqual({ handled: true, text: '看', images: [image], files: [table] })
  expect(paste(' \n', image)).toMatchObject({ handled: true, text: '' })
  expect(paste('看')).toEqual({ handled: false, text: '', images: [], files: [] })
})
