/*
 * Runs SharedItem with docKind against a relay held in memory, with a manual clock and test
 * windows. A test opens one or more windows on a TestRelay, writes through the item, and plays a
 * colleague by changing the relay's blocks directly and telling of it with a push. The clock has
 * to be advanced, if only by 0, before answers have come in; then what the item shows is compared
 * with what the relay holds. Windows opened from one relay share its clock and storage, which is
 * how words pass from a closed window to the next.
 */
import { expect, test, vi } from 'vitest'
import { TestWindow } from '#im/data/outbox/testWindow.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { Listeners } from '#shared/Listeners.ts'
import { KeptWriting } from '../shared/KeptWriting.ts'
import { SharedItem } from '../shared/SharedItem.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import type { CloudDoc, CloudDocOp } from './cloudDoc.ts'
import { DocEditing } from './DocEditing.ts'
import { cloudDocs, docKind } from './docKind.ts'
import { richTextPlain } from './richText.ts'

/**
 * The network itself never reports a change, so a lost line shows only in the relay's answers, and
 * sending again is set off by the clock or by `restored`.
 */
const network = { isDown: () => false, onChange: () => () => {} }

type Push = { event: string; doc: string; username?: string; block?: string }

/** A relay with one document, which a test may cut off, keep waiting or make refuse. */
class TestRelay {
  /**
   * The order of the entries is the order of the paragraphs; the loaded `ord` is counted from it.
   */
  readonly blocks = new Map([
    ['a', '甲'],
    ['b', '乙'],
  ])
  /**
   * Holds what reached the relay, including changes it then refused or whose answer got lost. What
   * was sent while it was down, or with "no line", isn't in it.
   */
  readonly sent: CloudDocOp[][] = []
  /** How the next changes end, instead of well. */
  readonly troubles: ('lost answer' | 'no line')[] = []
  isDown = false
  isDeleted = false
  /** What people may not write. */
  forbidden: string | undefined
  /**
   * Holds back loads, not changes. The blocks are read before the wait, so a load that is let
   * through later brings an old state.
   */
  gate: Promise<void> | undefined
  readonly clock = new ManualClock()
  readonly storage = memoryKeyValue()
  readonly pushes = new Listeners<[Push]>()
  readonly restored = new Listeners()
  readonly stored = new Listeners<[string]>()

  /** In a window of its own unless one is given. */
  open(window = new TestWindow()) {
    // The storage belongs to the relay and the window to this call, so a second open() finds what
    // the first one kept under the same key.
    const kept = new KeptWriting('k', {
      storage: this.storage,
      windows: window,
      // Telling `stored` a key plays the notice that the storage has changed; no new value comes
      // with it.
      watch: (listener) => this.stored.add((key) => listener(key, undefined)),
    })
    const ctl = {
      onDocs: this.pushes.add,
      onLinkRestored: this.restored.add,
      onPrimaryChanged: () => () => {},
    } as unknown as SharedCtl
    // Plays the end of a sign-in: from then on questions get no answer at all, not even an error,
    // while the window may stay open for the next sign-in.
    let hasEnded = false
    const ask = async (...request: Parameters<typeof this.ask>) =>
      hasEnded ? undefined : this.ask(...request)
    const end = () => {
      hasEnded = true
    }
    const close = () => {
      end()
      window.close()
    }
    // The item is the document "d", so pushes have to name "d" to concern it.
    const item = new SharedItem(
      { signIn: { ask, ctl, me: 'me' }, kind: docKind, kept, clock: this.clock, network },
      'd',
    )
    // There is one item here, so whatever is taken over goes to it and the first argument can be
    // dropped.
    kept.takeOver(
      '/app/docs/',
      () => true,
      (_, ...left) => item.takeOver(...left),
    )
    // Keeps the item watched from the start; calling `leave` ends this and is how a test leaves
    // the document.
    const leave = item.subscribe(() => {})
    return { close, end, item, leave, texts: () => textsOf(item) }
  }

  /**
   * A relay that is down answers without a status, a deleted document with 404. The order matters:
   * while the line is down, nobody can learn that the document is gone.
   */
  readonly ask = async (method: string, path: string, question: { body?: object } = {}): Promise<Answer> => {
    if (this.isDown) return { error: '网络错误' }
    if (this.isDeleted) return { error: '文档不存在', status: 404 }
    if (method === 'GET') {
      const blocks = [...this.blocks].map(([id, words], ord) => ({
        id,
        ord,
        kind: 'paragraph',
        content: line(words),
      }))
      await this.gate
      return { ok: { title: '', role: 'owner', blocks } }
    }
    // The document is deleted before the trouble is looked at, so a lost answer still leaves it
    // deleted.
    if (method === 'DELETE') {
      this.isDeleted = true
      return this.troubles.shift() ? { error: '网络错误' } : { ok: {} }
    }
    if (!path.endsWith('/ops')) return { ok: {} }
    const { ops } = question.body as { ops: CloudDocOp[] }
    const trouble = this.troubles.shift()
    // "no line" ends here with nothing recorded or changed, whereas "lost answer" runs through all
    // the changes and turns into the same error at the end. The sender can't tell the two apart.
    if (trouble === 'no line') return { error: '网络错误' }
    this.sent.push(ops)
    // Changes are applied one by one, so those before a refused one stay applied and those behind
    // it are not reached.
    for (const op of ops) {
      // Adding a known id is refused, so a paragraph sent twice would show up as an error in the
      // test.
      const isTwice = op.t === 'block.add' && this.blocks.has(op.id)
      const words = 'content' in op ? richTextPlain(op.content) : ''
      if (isTwice || (this.forbidden && words.includes(this.forbidden))) return { error: '不行', status: 400 }
      // Setting a known key keeps its place in the map; an unknown one would be put at the end.
      if (op.t === 'block.set') this.blocks.set(op.block, words)
      else if (op.t === 'block.del') this.blocks.delete(op.block)
      else this.#insert(op.id, words, op.after)
    }
    return trouble ? { error: '网络错误' } : { ok: {} }
  }

  #insert(id: string, words: string, after?: string) {
    const rows = [...this.blocks]
    // An unknown `after` gives -1 + 1 = 0, which falls through to the end of the rows. With "a"
    // and "b" there and `after` being "a", the place is 1 and the new row lands between them.
    const place = rows.findIndex(([other]) => other === after) + 1 || rows.length
    // A map can't take an entry in its middle, so it is emptied and filled again in the new order.
    this.blocks.clear()
    for (const row of [...rows.slice(0, place), [id, words] as const, ...rows.slice(place)])
      this.blocks.set(...row)
  }
}

const line = (words: string) => ({ type: 'paragraph', content: words ? [{ type: 'text', text: words }] : [] })
/**
 * Has no `from`, so it doesn't say what the writer started with. Tests in which two people's words
 * have to be merged use `type` below, which adds it.
 */
const set = (block: string, words: string) => ({
  t: 'block.set' as const,
  block,
  kind: 'paragraph',
  content: line(words),
})
const add = (id: string, after: string, words = ''): CloudDocOp => ({
  t: 'block.add',
  id,
  after,
  kind: 'paragraph',
  content: line(words),
})

type Doc = SharedItem<CloudDoc, CloudDocOp, string>

/** As from the editor, which knows what the block held before. */
const type = (item: Doc, block: string, words: string, when?: Parameters<Doc['write']>[1]) =>
  item.write({ ...set(block, words), from: item.snapshot().item!.blocks.get(block)!.content }, when)

/**
 * Gives undefined until the document has loaded, which is why tests first advance the clock by 0.
 */
const textsOf = (item: Doc) => {
  const { item: doc } = item.snapshot()
  return doc?.order.map((id) => richTextPlain(doc.blocks.get(id)?.content))
}

test('what is typed goes after a pause, at once on leaving, and not at all when it is as before', async () => {
  const relay = new TestRelay()
  const { item, leave } = relay.open()
  await relay.clock.advance(0)
  item.write(set('a', '甲1'), 'soon')
  await relay.clock.advance(500)
  item.write(set('a', '甲12'), 'soon')
  // The second writing starts the pause anew: 1399 ms after the first and 899 ms after the second
  // nothing has gone, and one more millisecond sends the last words alone.
  await relay.clock.advance(899)
  expect(relay.sent).toEqual([])
  await relay.clock.advance(1)
  expect(relay.sent).toEqual([[set('a', '甲12')]])

  item.write(set('b', '乙!'), 'soon')
  item.write(set('b', '乙'), 'soon')
  await relay.clock.advance(900)
  // The paragraph is back at what the relay holds, so the count stays at the one change sent
  // before.
  expect(relay.sent).toHaveLength(1)

  item.write(set('b', '乙?'), 'soon')
  leave()
  await relay.clock.advance(0)
  expect(relay.blocks.get('b')).toBe('乙?')
})

test('what the relay has not taken is shown, outlives the page, and goes when the line is back', async () => {
  const relay = new TestRelay()
  const first = relay.open()
  await relay.clock.advance(0)
  relay.isDown = true
  first.item.write(set('a', '断网时写的'))
  first.item.write(add('c', 'a', '新的'))
  await relay.clock.advance(0)
  expect(first.texts()).toEqual(['断网时写的', '新的', '乙'])
  expect(first.item.snapshot().error).toBe('网络错误')
  first.close()

  relay.isDown = false
  const second = relay.open()
  // The kept words are shown over the loaded document before they are sent; that takes the further
  // 10 ms below.
  await relay.clock.advance(0)
  expect(second.texts()).toEqual(['断网时写的', '新的', '乙'])
  await relay.clock.advance(10)
  expect([...relay.blocks.values()]).toEqual(['断网时写的', '新的', '乙'])
  expect(relay.storage.keys()).toEqual([])
})

test('what a deleted document lacks is kept for as long as it can be restored', async () => {
  const relay = new TestRelay()
  const first = relay.open()
  await relay.clock.advance(0)
  relay.isDown = true
  first.item.write(set('a', '断网时写的'))
  await relay.clock.advance(0)
  first.close()
  first.leave()
  relay.isDown = false
  // Lets the given days pass, opens the document in a new window for a moment and counts what is
  // still kept. The days add up over the calls: 30, 36 and 38 since the writing.
  const startAfter = async (days: number, isDeleted: boolean) => {
    relay.isDeleted = isDeleted
    await relay.clock.advance(days * 24 * 60 * 60_000)
    const { close, leave } = relay.open()
    await relay.clock.advance(10)
    close()
    leave()
    return relay.storage.keys().length
  }
  expect(await startAfter(30, true)).toBe(1)
  const kept = relay.storage.get('k')!
  expect(await startAfter(6, true)).toBe(1)
  expect(await startAfter(2, true)).toBe(0)
  // The kept words are put back to show that, with the document there again, they are sent and not
  // merely cleared away.
  relay.storage.set('k', kept)
  expect(await startAfter(0, false)).toBe(0)
  expect(relay.blocks.get('a')).toBe('断网时写的')
})

test('whoever writes without a line on a full phone is told that it lies nowhere yet', async () => {
  const relay = new TestRelay()
  const { item } = relay.open()
  await relay.clock.advance(0)
  relay.isDown = true
  // A full storage is played by a set that reports failure, so the words live in this page alone.
  relay.storage.set = () => false
  item.write(set('a', '断网时写的'))
  await relay.clock.advance(0)
  expect(item.snapshot().error).toContain('请不要关闭应用')
  relay.isDown = false
  // Nothing tells of the line being back here; the item has to try again by itself within this
  // time.
  await relay.clock.advance(20_000)
  expect(item.snapshot().error).toBe('')
})

test('what was written without a line undoes nothing that others wrote until the next start', async () => {
  const relay = new TestRelay()
  relay.blocks.set('a', '周五开会')
  const first = relay.open()
  await relay.clock.advance(0)
  relay.isDown = true
  type(first.item, 'a', '周五开会，带电脑')
  await relay.clock.advance(0)
  first.close()
  relay.isDown = false
  // The colleague changes the front and the writer has added to the end. With "周五开会" kept as the
  // start, the addition "，带电脑" can be put behind the new text instead of the old sentence
  // replacing it.
  relay.blocks.set('a', '下周四开会')
  const second = relay.open()
  await relay.clock.advance(10)
  expect([second.texts()?.[0], relay.blocks.get('a')]).toEqual(Array(2).fill('下周四开会，带电脑'))
})

test('of several windows each sends its own words, and one sends what another leaves when it is closed', async () => {
  const relay = new TestRelay()
  const first = relay.open()
  await relay.clock.advance(0)
  type(first.item, 'a', '甲：还在写', 'later')
  // The new windows find the first one's words in the shared storage, but its window is still
  // open, so they must not send them.
  const [second, third] = [relay.open(), relay.open()]
  await relay.clock.advance(1000)
  expect(relay.sent).toEqual([])

  void first.item.send()
  await relay.clock.advance(0)
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(0)
  type(second.item, 'a', '甲：还在写。', 'later')
  type(third.item, 'b', '乙。', 'later')
  relay.stored.tell('k')
  // The second window's words now belong to nobody and another window sends them. The third is
  // still open and its writing is meant for "later", so "乙" stays without its full stop on the
  // relay.
  second.close()
  await relay.clock.advance(10)
  expect([...relay.blocks.values()]).toEqual(['甲：还在写。', '乙'])
})

test('what was written before a sign-out leaves after the next sign-in in the same window', async () => {
  const relay = new TestRelay()
  const window = new TestWindow()
  const first = relay.open(window)
  await relay.clock.advance(0)
  type(first.item, 'a', '甲。', 'later')
  // Ends the sign-in but not the window, so no closing window hands the words on; the next sign-in
  // has to find them there.
  first.end()
  relay.open(window)
  await relay.clock.advance(10)
  expect(relay.blocks.get('a')).toBe('甲。')

  // What still ends of the earlier sign-in keeps nothing that would be sent once more.
  first.leave()
  // The relay already has these words. Had leaving kept them again, the storage would not be empty
  // here.
  await relay.clock.advance(10)
  expect(relay.storage.keys()).toEqual([])
})

test('a document with unsent words stays the same when nobody has looked at it for a while', () => {
  vi.stubGlobal('window', new EventTarget())
  // Makes each weak reference look as if its target had been collected, so an item is found again
  // only if something else holds on to it. Without unsent words opening gives a new item; with
  // them it has to be the same one.
  vi.stubGlobal(
    'WeakRef',
    class {
      deref() {}
    },
  )
  const open = cloudDocs({ username: 'me', httpAuth: () => null } as unknown as SharedCtl)
  const item = open('d')
  expect(open('d')).not.toBe(item)
  item.write(add('c', 'a', '新的'), 'later')
  expect(open('d')).toBe(item)
  vi.unstubAllGlobals()
})

test('however many documents a closed window leaves, they all go to the documents of who is signed in', async () => {
  const storage = memoryKeyValue()
  const open = (window = new TestWindow()) =>
    new KeptWriting('k', { storage, windows: window, watch: () => () => {} })
  const closing = new TestWindow()
  const kept = open(closing)
  // Thirty documents are kept under paths of their own, so the count below shows that none is
  // passed over and none handed out twice.
  for (let id = 0; id < 30; id++) kept.keep(`/app/docs/${id}`, { ops: [add('c', 'a')] })

  const found = { tables: 0, signedOut: 0, docs: 0 }
  const count = (who: keyof typeof found) => () => void found[who]++
  // Three windows wait: one for another path, one whose check says no, and one that fits both. The
  // first two must neither get the documents nor use them up for the third.
  open().takeOver('/app/tables/', () => true, count('tables'))
  open().takeOver('/app/docs/', () => false, count('signedOut'))
  open().takeOver('/app/docs/', () => true, count('docs'))
  closing.close()
  await vi.waitFor(() => expect(found).toEqual({ tables: 0, signedOut: 0, docs: 30 }))
})

test('an empty paragraph that was deleted without a line stays if somebody has written in it since', async () => {
  const relay = new TestRelay()
  relay.blocks.set('a', '').set('b', '')
  const { close, item } = relay.open()
  await relay.clock.advance(0)
  relay.isDown = true
  const editing = new DocEditing(item)
  editing.deleteBlock('a')
  relay.blocks.set('c', '丙')
  await relay.clock.advance(0)
  close()
  relay.isDown = false
  // The deletion was made when the paragraph was empty. Now it holds a colleague's words, so
  // sending the deletion blindly would take them along.
  relay.blocks.set('a', '同事写的')
  const second = relay.open()
  await relay.clock.advance(10)
  // For contrast, "b" is still empty on the relay, so its deletion goes through.
  new DocEditing(second.item).deleteBlock('b')
  await relay.clock.advance(10)
  expect([second.texts(), [...relay.blocks.values()]]).toEqual(Array(2).fill(['同事写的', '丙']))
})

test('words whose answer got lost are there once, though somebody has written in the middle of them', async () => {
  const relay = new TestRelay()
  const { item } = relay.open()
  await relay.clock.advance(0)
  relay.troubles.push('lost answer')
  type(item, 'a', '甲，三点')
  await relay.clock.advance(0)
  // The relay had taken "甲，三点" although the sender saw an error. The words no longer stand there
  // in one piece, but they must still be recognised and not added a second time.
  relay.blocks.set('a', '甲，下午三点')
  relay.restored.tell()
  await relay.clock.advance(10)
  expect(relay.blocks.get('a')).toBe('甲，下午三点')
})

test('words whose answer got lost are there once, though their writer goes on or somebody writes over them', async () => {
  const relay = new TestRelay()
  const { item } = relay.open()
  await relay.clock.advance(0)
  relay.troubles.push('lost answer')
  type(item, 'a', '甲，三')
  await relay.clock.advance(0)
  // The writer goes on from words of unknown fate: "甲，三" may be on the relay already, so just "点"
  // may be added to it.
  type(item, 'a', '甲，三点')
  relay.restored.tell()
  await relay.clock.advance(10)
  expect(relay.blocks.get('a')).toBe('甲，三点')

  relay.troubles.push('lost answer')
  type(item, 'a', '甲，三点见')
  await relay.clock.advance(0)
  relay.restored.tell()
  await relay.clock.advance(10)
  // The colleague's text lacks "见", which was written a moment ago and which they can't have seen,
  // so it is put back at the end.
  relay.blocks.set('a', '大家：甲，三点')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(10)
  expect(relay.blocks.get('a')).toBe('大家：甲，三点见')
})

test.each(['lost answer', 'no line'] as const)('after %s a paragraph is there once', async (trouble) => {
  const relay = new TestRelay()
  const { item } = relay.open()
  await relay.clock.advance(0)
  relay.troubles.push(trouble)
  item.write(add('c', 'b', '一次'))
  await relay.clock.advance(0)
  relay.restored.tell()
  await relay.clock.advance(0)
  expect([...relay.blocks.values()]).toEqual(['甲', '乙', '一次'])
  // One either way, for different reasons: with "lost answer" the first sending is recorded and
  // must not be repeated, with "no line" the first is not recorded and the second is.
  expect(relay.sent).toHaveLength(1)
  expect(item.snapshot().error).toBe('')
})

test('one refused change keeps no other back; it stays in sight until it is given up', async () => {
  const relay = new TestRelay()
  relay.forbidden = '脏话'
  const { item, texts } = relay.open()
  await relay.clock.advance(0)
  item.write(set('a', '脏话'), 'soon')
  item.write(set('b', '好话'), 'soon')
  await relay.clock.advance(900)
  // The relay stops at the refused change, so the other one must get there without it.
  expect([...relay.blocks.values()]).toEqual(['甲', '好话'])
  expect(texts()).toEqual(['脏话', '好话'])
  expect(item.snapshot()).toMatchObject({ refused: 1, error: '不行' })
  item.dropRefused()
  // Giving up shows the relay's text again for the refused paragraph and leaves the accepted one
  // alone.
  expect(texts()).toEqual(['甲', '好话'])
  expect(relay.storage.keys()).toEqual([])
})

test('a load from before a change does not bring the old text back', async () => {
  const relay = new TestRelay()
  const { item, texts } = relay.open()
  await relay.clock.advance(0)
  let letThrough = () => {}
  // The executor runs at once, so the empty function above is replaced before anybody calls it.
  relay.gate = new Promise((resolve) => {
    letThrough = resolve
  })
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  item.write(set('a', '新'))
  await relay.clock.advance(0)
  const seen: unknown[] = []
  // Records what is shown at each notice, so that the old text would be caught even if it flashed
  // up between two right states.
  item.subscribe(() => seen.push(texts()?.[0]))
  letThrough()
  await relay.clock.advance(0)
  expect(texts()).toEqual(['新', '乙'])
  expect(seen).not.toContain('甲')
})

test('words in a paragraph that somebody else deletes come back as one of their own', async () => {
  const relay = new TestRelay()
  const { item } = relay.open()
  await relay.clock.advance(0)
  item.write(set('b', '还在写'), 'soon')
  // The paragraph disappears during the pause before sending, so the waiting words have no block
  // left to be written into.
  relay.blocks.delete('b')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(900)
  expect([...relay.blocks.values()]).toEqual(['甲', '还在写'])
})

test('others are where they were seen last, for a while; a deleted document says so', async () => {
  const relay = new TestRelay()
  const { item } = relay.open()
  const where = () => item.snapshot().others.map(({ place, username }) => `${username} ${place}`)
  for (const [username, block] of [
    ['lin', 'a'],
    ['Me', 'a'],
    ['lin', 'b'],
  ] as const)
    relay.pushes.tell({ event: 'presence', doc: 'd', username, block })
  // The later place of "lin" replaces the earlier one, and "Me" is left out as the user "me" in
  // spite of the capital.
  expect(where()).toEqual(['lin b'])
  await relay.clock.advance(16_000)
  expect(where()).toEqual([])
  relay.pushes.tell({ event: 'deleted', doc: 'd' })
  expect(item.snapshot()).toMatchObject({ gone: true, error: '文档已被创建者删除' })
})

test('whoever wrote without a line reads that the document was deleted meanwhile, and no more of the line', async () => {
  const relay = new TestRelay()
  const { item, texts } = relay.open()
  await relay.clock.advance(0)
  relay.isDown = true
  item.write(set('a', '断网时写的'))
  await relay.clock.advance(0)
  expect(item.snapshot().error).toBe('网络错误')
  relay.isDown = false
  relay.isDeleted = true
  await relay.clock.advance(20_000)
  expect(item.snapshot()).toMatchObject({ gone: true, error: '文档不存在或已被删除/取消分享' })
  // The unsent words stay readable although the document is gone, so their writer can still copy
  // them.
  expect(texts()).toEqual(['断网时写的', '乙'])
})

test('a document that was deleted is gone without a word, and also though the answer got lost', async () => {
  const [relay, other] = [new TestRelay(), new TestRelay()]
  const { item } = relay.open()
  await relay.clock.advance(0)
  expect(await item.remove()).toBe(true)
  expect(item.snapshot().error).toBe('')
  other.troubles.push('lost answer')
  // The deletion took place, but its answer is an error. It still has to count as done, since a
  // further question to the relay would get 404.
  expect(await other.open().item.remove()).toBe(true)
})

test('two people write in one paragraph at once, and each keeps their words', async () => {
  const relay = new TestRelay()
  relay.blocks.set('a', '周五开会，三点')
  const { item, texts } = relay.open()
  await relay.clock.advance(0)
  type(item, 'a', '周五开会，三点，带电脑', 'soon')
  relay.blocks.set('a', '周四开会，三点，线上')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  // Less than the pause of 900 ms, so the merged text is on show before the writer's own words
  // have been sent. Both added at the same end, and the colleague's "，线上" comes first.
  await relay.clock.advance(100)
  expect(texts()?.[0]).toBe('周四开会，三点，线上，带电脑')
  type(item, 'a', '周四开会，三点，线上，带电脑！', 'soon')
  await relay.clock.advance(900)
  expect(relay.blocks.get('a')).toBe('周四开会，三点，线上，带电脑！')

  type(item, 'a', '周六', 'soon')
  relay.blocks.set('a', '周日开会')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(900)
  // Both wrote over the same words, so there is nothing to join and the writer's own text stays.
  expect(relay.blocks.get('a')).toBe('周六')

  type(item, 'a', '六', 'soon')
  relay.blocks.set('a', '周！六')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(900)
  // The writer deleted "周" from "周六" while the colleague put "！" behind it, so each change is kept
  // in what is left.
  expect(relay.blocks.get('a')).toBe('！六')

  // What one deletes doesn't take along what the other has written there.
  type(item, 'a', '！', 'soon')
  relay.blocks.set('a', '！七日')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(900)
  expect(relay.blocks.get('a')).toBe('！七日')

  // A word at the end isn't there yet because the other has written the same elsewhere.
  type(item, 'a', '！七日开会', 'soon')
  relay.blocks.set('a', '开会通知！七日')
  relay.pushes.tell({ event: 'ops', doc: 'd' })
  await relay.clock.advance(900)
  expect(relay.blocks.get('a')).toBe('开会通知！七日开会')
})

test('words that somebody else has written over without having seen them come back', async () => {
  const relay = new TestRelay()
  relay.blocks.set('a', '周五开会')
  const { item, texts } = relay.open()
  await relay.clock.advance(0)
  // Plays a colleague whose text replaces the paragraph whole, then lets the item load it.
  const others = async (text: string) => {
    relay.blocks.set('a', text)
    relay.pushes.tell({ event: 'ops', doc: 'd' })
    await relay.clock.advance(0)
  }
  let letThrough = () => {}
  relay.gate = new Promise((resolve) => {
    letThrough = resolve
  })
  type(item, 'a', '周五开会，三点')
  await relay.clock.advance(0)
  expect(relay.blocks.get('a')).toBe('周五开会，三点')
  await others('大家：周五开会')
  letThrough()
  relay.gate = undefined
  await relay.clock.advance(0)
  expect(texts()?.[0]).toBe('大家：周五开会，三点')
  expect(relay.blocks.get('a')).toBe('大家：周五开会，三点')

  // Nobody can have seen them at once, not even who puts the text back as it was.
  type(item, 'a', '大家：周五开会，三点，带电脑')
  await relay.clock.advance(0)
  await others('大家：周五开会，三点')
  expect(relay.blocks.get('a')).toBe('大家：周五开会，三点，带电脑')

  // Who has seen them may well write in the middle of them, or delete them.
  await relay.clock.advance(2000)
  await others('大家：周五开会，下午三点，带电脑')
  expect(texts()?.[0]).toBe('大家：周五开会，下午三点，带电脑')
  await others('大家：周五')
  expect(texts()?.[0]).toBe('大家：周五')
  expect(relay.blocks.get('a')).toBe('大家：周五')
})

test('an answer that began before a change whose own answer got lost doesn’t have it sent again', async () => {
  const relay = new TestRelay()
  const { item, texts } = relay.open()
  await relay.clock.advance(0)
  let release = () => {}
  relay.gate = new Promise((resolve) => {
    release = resolve
  })
  // This load reads "甲" and then waits, so its answer is older than the change that follows. That
  // "甲1" is missing from it must not be taken as a sign that the change never arrived.
  void item.reload()
  await relay.clock.advance(0)
  relay.troubles.push('lost answer')
  type(item, 'a', '甲1')
  await relay.clock.advance(0)
  relay.gate = undefined
  release()
  await relay.clock.advance(10_000)
  expect([relay.sent.length, texts(), item.snapshot().error]).toEqual([1, ['甲1', '乙'], ''])
})

test.each([
  ['never sent is added, though a colleague has begun with the same', false, '各位，我带伞我'],
  ['sent before isn’t added again', true, undefined],
])('a word that was %s', (_, mayBeThere, expected) => {
  const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const theirs = { id: 'a', kind: 'paragraph', content: line('各位，我带伞') }
  const doc: CloudDoc = { title: '', role: 'editor', order: ['a'], blocks: new Map([['a', theirs]]) }
  const op = { t: 'block.set', block: 'a', kind: 'paragraph', content: line('各位，我') } as const
  // The writer added "我" to "各位，", and the colleague's text has "我" at that very place. If the
  // change was never sent, that one can't be the writer's, so a second is added; if it may have
  // arrived, it counts as theirs and nothing is left to send.
  const left = docKind.remaining({ ...op, from: line('各位，') }, doc, doc, mayBeThere)
  expect(left && 'content' in left ? richTextPlain(left.content) : undefined).toBe(expected)
})
