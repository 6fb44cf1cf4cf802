/*
 * Fills a notebook through the sandbox, then measures two things in one session: opening the list,
 * and typing in its search. The second part relies on the first leaving the notebook open.
 */
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** A notebook with 1,000 notes in the built app, on a phone whose processor is four times as slow as this one. */

const notes = 1000
const words = ['会议', '价格', '门店', '排班', '读书', '徒步', '样品', '清单']

const { close, page, sandbox, signIn, slow } = await openPhone(
  'measure/watchOpening.js',
  'measure/watchKeys.js',
)
const button = (name: string | RegExp) => page.getByRole('button', { name })

try {
  for (let at = 0; at < notes; at++) {
    // Number 10 gets the third word, a link to number 18, which has the same word because there
    // are eight of them, and folder 10 with 3 inside. Every third note, from 0 on, has no folder.
    const word = words[at % words.length]!
    sandbox.control({
      action: 'write-note',
      account: sandbox.demo.username,
      title: `${word} ${at}`,
      markdown: `关于${word}的第 ${at} 件事，见 [[${word} ${at + 8}]]。\n\n${'每周一上午过一遍上周的进展。'.repeat(60)}`,
      folder: at % 3 ? `文件夹 ${at % 40}/里面 ${at % 7}` : '',
      tags: [word],
    })
  }
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()

  const openings: number[] = []
  for (let round = 0; round < 6; round++) {
    await button('个人笔记').waitFor()
    await page.waitForTimeout(800)
    await slow()
    // `void` keeps `evaluate` from waiting for the promise, which is settled only by the tap that
    // follows. The promise is kept on the page and awaited there afterwards.
    await page.evaluate("void (globalThis.shown = opening('[data-row]:first-child'))")
    await button('个人笔记').tap()
    openings.push((await page.evaluate('shown')) as number)
    await slow(false)
    // The first time all notes are still to come.
    await page.waitForTimeout(round ? 1000 : 15_000)
    // Not after the last round: the search below needs the list on the screen.
    if (round < 5) await button('返回').first().tap()
  }
  // The first opening, when the notes had yet to come, is left out; of the other five the third
  // smallest counts.
  report('from the tap on the notebook to its notes, ms', median(openings.slice(1)), 300)

  const keys: number[] = []
  await slow()
  for (let round = 0; round < 5; round++) {
    await page.getByRole('searchbox').fill('')
    await page.waitForTimeout(1000)
    // Clearing the field is an input too, so its time is thrown away first.
    await page.evaluate('keys.length = 0')
    for (const key of `di ${round}1 jian`) {
      await page.keyboard.type(key)
      await page.waitForTimeout(120)
    }
    for (const key of ['', '每', '周', '一']) {
      await page.keyboard.insertText(key)
      await page.waitForTimeout(120)
    }
    // The slowest key stands for its round, so one slow key isn't hidden by many quick ones; the
    // median is then taken over the five rounds.
    keys.push((await page.evaluate('Math.max(...keys)')) as number)
  }
  report('from a key to its letter in the search, ms', median(keys), 50)
} finally {
  await close()
}
