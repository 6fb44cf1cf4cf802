/*
 * Tests which parts of a conversation are read again when its system cards may have changed. A
 * fake thread notes each place it is asked to reread and holds the answer back until settle lets
 * it go, which shows both the order and what is merged meanwhile.
 */
import { expect, test } from 'vitest'
import { SystemCardRefresher } from './SystemCardRefresher.ts'

const card = (seq: number, id: string, org = 'org-1') => ({ seq, type: 'system', quote: { oa: id, org } })

/** A conversation that notes the places around which it is asked for again. */
function chat(rows: object[]) {
  const asked: number[] = []
  // Holds only the latest answer, which is enough as long as rereads come one after another.
  let answer = () => {}
  const thread = {
    snapshot: () => ({ rows }),
    reread(seq: number) {
      asked.push(seq)
      return new Promise<void>((resolve) => {
        answer = resolve
      })
    },
  }
  const cards = new SystemCardRefresher(() => thread as never)
  const settle = async () => {
    // Each round answers one reread and gives the refresher two microtask turns to ask for the
    // next.
    for (let left = 8; left > 0; left--) {
      answer()
      await Promise.resolve()
      await Promise.resolve()
    }
  }
  return { asked, cards, settle }
}

const rows = [card(30, 'a'), card(75, 'payslip:1'), card(120, 'b', 'org-2'), { seq: 130, type: 'text' }]

test('the newest cards are asked for first, unless others are in sight', async () => {
  const { asked, cards, settle } = chat(rows)
  void cards.refresh('g:1')
  await settle()
  // The cards at 120 and 75 lead to rereads at 101 and 51. The oldest, at 30, would be asked for
  // at 1 and is left out.
  expect(asked).toEqual([101, 51])
  asked.length = 0
  cards.noteVisibleBlocks('g:1', [29, 30, 31])
  await settle()
  cards.noteVisibleBlocks('g:1', [31, 32])
  await settle()
  expect(asked).toEqual([1, 101])
})

test('news about one card asks for that alone, and once more for all that comes meanwhile', async () => {
  const { asked, cards, settle } = chat(rows)
  void cards.refresh('g:1', { org: 'org-1', approval: 'a' })
  void cards.refresh('g:1', { org: 'org-2' })
  void cards.refresh('g:1')
  await settle()
  // The approval is on the card at 30, hence 1. The other two calls come during that reread and
  // are served together, so 101 is asked for once although both want it.
  expect(asked).toEqual([1, 101, 51])
})
