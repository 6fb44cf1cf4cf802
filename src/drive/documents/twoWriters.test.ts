import { expect, test } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Listeners } from '#shared/Listeners.ts'
import { SharedItem } from '../shared/SharedItem.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import { blockText } from './blockText.ts'
import type { CloudDocOp } from './cloudDoc.ts'
import { DocEditing } from './DocEditing.ts'
import { docKind } from './docKind.ts'
import { listText } from './listText.ts'
import type { RichTextNode } from './richText.ts'

const line = (text: string): RichTextNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })

/** A document on a slow relay, where each request and each push takes a time of its own, and answers may get lost. */
class SlowRelay {
  readonly clock = new ManualClock()
  changes = 0
  readonly #blocks = new Map<string, RichTextNode>([
    ['text', line('，')],
    [
      'list',
      {
        type: 'bulletList',
        content: ['a', 'b'].map((text) => ({ type: 'listItem', content: [line(text)] })),
      },
    ],
  ])
  readonly #pushes = new Listeners<[{ event: string; doc: string }]>()

  constructor(
    private seed: number,
    private readonly losesAnswers: boolean,
  ) {}

  /** The same for the same seed. */
  random(below: number) {
    this.seed = (this.seed * 48271) % 2147483647
    return this.seed % below
  }

  pause = () => sleep(this.random(400), this.clock)

  open() {
    const ask = async (method: string, path: string, { body }: { body?: object } = {}) => {
      await this.pause()
      const blocks = [...this.#blocks].map(([id, content], ord) => ({ id, ord, kind: content.type, content }))
      const isChange = path.endsWith('/ops')
      if (isChange) this.#change((body as { ops: CloudDocOp[] }).ops)
      await this.pause()
      if (isChange && this.losesAnswers && this.random(6) === 0) return { error: '网络错误' }
      return { ok: method === 'GET' ? { role: 'editor', blocks } : {} }
    }
    const ctl = { onDocs: this.#pushes.add, onLinkRestored: () => () => {}, onPrimaryChanged: () => () => {} }
    const kept = new KeptDrafts<{ ops: readonly unknown[] }>({
      storage: memoryKeyValue(),
      key: 'k',
      read: () => undefined,
      clean: (draft) => draft,
    })
    const signIn = { ask, ctl: ctl as unknown as SharedCtl, me: 'me' }
    const network = { isDown: () => false, onChange: () => () => {} }
    const item = new SharedItem({ signIn, kind: docKind, kept, clock: this.clock, network }, 'd')
    item.subscribe(() => {})
    const editing = new DocEditing(item)
    const block = (id: string) => item.snapshot().item!.blocks.get(id)!
    const words = () => [blockText(block('text')), listText(block('list').content)]
    return { editing, block, words }
  }

  #change(ops: readonly CloudDocOp[]) {
    this.changes++
    for (const op of ops) if (op.t === 'block.set') this.#blocks.set(op.block, op.content)
    void this.pause().then(() => this.#pushes.tell({ event: 'ops', doc: 'd' }))
  }
}

const plays = [1, 2, 3, 20, 38, 124, 253, 1065].flatMap((seed) => [
  { seed, losesAnswers: false },
  { seed, losesAnswers: true },
])

test.each(plays)(
  'two people write in one paragraph and one list at once, and each word is there once: $seed, lost answers: $losesAnswers',
  async ({ seed, losesAnswers }) => {
    const relay = new SlowRelay(seed, losesAnswers)
    const { clock } = relay
    const phones = [relay.open(), relay.open()] as const
    await clock.advance(1000)
    const write = async ({ block, editing }: (typeof phones)[0], letters: string, isFirst: boolean) => {
      for (const letter of letters) {
        const before = blockText(block('text'))
        const at = isFirst ? before.indexOf('，') : before.length
        editing.type('text', before, before.slice(0, at) + letter + before.slice(at), 'soon')
        await sleep(relay.random(6) ? 150 : 1200, clock)
      }
      editing.openList(block('list'))
      const { text } = editing.snapshot().list!
      for (let end = 1; end <= letters.length; end++) {
        const line = letters.slice(0, end)
        editing.typeList(isFirst ? `${line}\n${text}` : `${text}\n${line}`)
        await relay.pause()
      }
      editing.closeList()
    }
    void write(phones[0], '大家注意周五晚上', true)
    void write(phones[1], '在门口见别迟到了', false)
    await clock.advance(20_000)
    const expected = ['大家注意周五晚上，在门口见别迟到了', '大家注意周五晚上\na\nb\n在门口见别迟到了']
    expect(phones.map(({ words }) => words())).toEqual([expected, expected])
    const { changes } = relay
    await clock.advance(10_000)
    expect(relay.changes).toBe(changes)
  },
)
