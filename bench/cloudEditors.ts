/*
 * Measures the two cloud editors: opening and scrolling a table of 500 rows and 20 columns, then
 * typing in a document of 1,000 paragraphs. Both are written directly into the sandbox's world for
 * the demo account before sign-in, so the app finds them complete. The parts then run one after
 * the other, each from a fresh load of the page, with the processor slowed only around what is
 * measured.
 */
import { documentsOf } from '../sandbox/services/documents/documents.ts'
import { newColumn, newRow, tablesOf } from '../sandbox/services/tables/tables.ts'
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** A large table and a long document in the built app, on a phone whose processor is four times as slow as this one. */

const rows = 500
const blocks = 1000
const table = '全年进货'
const document = '开店手册'

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone(
  'measure/watchOpening.js',
  'measure/watchKeys.js',
)
const owner = sandbox.demo.username
const button = (name: string | RegExp) => page.getByRole('button', { name })

/**
 * Starts from the bottom navigation, so it works only on a screen that shows it.
 */
async function openList(name: string) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()
  await button(/^组织 /).tap()
  await button(name).tap()
}

try {
  writeTable()
  writeDocument()
  await signIn()

  await openList('云表格')
  const openings: number[] = []
  for (let round = 0; round < 6; round++) {
    await button(new RegExp(table)).waitFor()
    await page.waitForTimeout(800)
    await slow()
    // Waits for a cell in the ninth row, so an empty grid doesn't count as open. The label starts
    // with the text of the row's first column, followed by the column's name, and both must match
    // what writeTable writes.
    await page.evaluate(`void (globalThis.shown = opening('[aria-label^="第 9 行的说明 第 2 列"]'))`)
    await button(new RegExp(table)).tap()
    openings.push((await page.evaluate('shown')) as number)
    await slow(false)
    await page.waitForTimeout(800)
    await button('返回').tap()
  }
  // The first time the editor itself is fetched.
  report('from the tap on a table to its cells, ms', median(openings.slice(1)), 300)

  // A full load gets rid of the effect that the taps above have on scrolling, and press is used
  // from here until the scrolling is done.
  await page.goto(sandbox.url)
  for (const words of ['我的', '组织', '云表格', table]) await press(page, words)
  await page.waitForTimeout(3000)
  await slow()
  const late: number[] = []
  // Begins upwards because the table opens at its top, where a swipe down would have nothing to
  // scroll.
  for (const direction of ['up', 'down', 'up'] as const) {
    late.push(await lateFrames(browser, page, () => swipe(devTools, 5, 150, direction)))
    await page.waitForTimeout(1000)
  }
  await slow(false)
  report('frames of 100 that come late while a thumb scrolls it', median(late), 5)

  await page.goto(sandbox.url)
  await openList('云文档')
  await button(new RegExp(document)).tap()
  // Puts the caret into a paragraph near the top. The spaces around the number keep 第 13 段 and 第
  // 30 段 from matching.
  await page.getByText('第 3 段').tap()
  await page.waitForTimeout(2000)
  // Forgets the keys and taps from before, so that only the sentence below counts.
  await page.evaluate('keys.length = 0')
  await slow()
  for (const letter of 'a letter after the other') {
    await page.keyboard.type(letter)
    await page.waitForTimeout(200)
  }
  const keys = await page.evaluate<number[]>('keys')
  report('from a key to its frame in a document of 1,000 blocks, ms', median(keys), 50)
} finally {
  await close()
}

function writeTable() {
  // Twenty columns cycle through five types, which gives four columns of each.
  const types = ['text', 'number', 'select', 'person', 'date'] as const
  const options = ['在售', '预售', '停售'].map((label) => ({ label }))
  const columns = Array.from({ length: 20 }, (_, at) =>
    newColumn(`第 ${at + 1} 列`, types[at % types.length]!, at + 1, { options }),
  )
  // There is no entry for select, so those columns fall through to an option's id in filled.
  const cellsOf = (row: number) => ({
    text: `第 ${row} 行的说明`,
    number: row * 12.5,
    person: 'lin',
    date: '2026-12-24',
  })
  tablesOf(sandbox.world).add(owner, table, {
    columns,
    rows: Array.from({ length: rows }, (_, at) => {
      const cells = { ...cellsOf(at + 1) } as Record<string, unknown>
      // The value is looked up by the column's type, so the four number columns of row 7 all hold
      // 87.5. A select column takes the options in turn: row 5 has at 4, and 4 % 3 picks the
      // second one, 预售.
      const filled = ({ config, type }: (typeof columns)[number]) =>
        cells[type] ?? config.options?.[at % 3]?.id
      // A row keeps its cells under the ids of its columns, so the columns have to exist before
      // the rows.
      return newRow(at + 1, Object.fromEntries(columns.map((column) => [column.id, filled(column)])))
    }),
    views: [],
  })
}

function writeDocument() {
  // Ids and order count from 0 but the text from 1: block2 reads 第 3 段, which is the paragraph
  // that the typing looks for.
  documentsOf(sandbox.world).add(owner, document, {
    blocks: Array.from({ length: blocks }, (_, at) => ({
      id: `block${at}`,
      ord: at,
      kind: 'paragraph',
      content: {
        type: 'paragraph',
        content: [{ type: 'text', text: `第 ${at + 1} 段：开门前先看冷柜的温度，再把当天的价签换好。` }],
      },
    })),
  })
}
