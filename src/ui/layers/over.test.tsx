/*
 * Tests in the browser what lies over a page: when it closes, who is asked first and what a late
 * answer can still do. Small components hold a sheet or a question, and the tests drive them
 * through buttons, `dispatchBack` or `OpenPages`. Work under way is played by a promise, a
 * callback or a store that the test ends itself, which fixes the order of events. Where pages are
 * rearranged, `pages.snapshot().open` tells whether the move went through or still waits for the
 * sheet.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import { KeepAlivePane } from '../panes/KeepAlivePane.tsx'
import { OpenPages } from '../panes/OpenPages.ts'
import { PageStack } from '../panes/PageStack.tsx'
import { Sheet } from '../sheets/Sheet.tsx'
import { useStore } from '../useStore.ts'
import { dispatchBack } from './back.ts'
import type { LeaveQuestion } from './leaving.ts'
import { type Close, closeWith, Opened, Over, useOver } from './Over.tsx'
import { useConfirm } from './useConfirm.ts'

setLocale('zh')

const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * `text` takes `name` at the first drawing alone, so a sheet kept for another name would still
 * show the old text. Save holds on to the `close` of the drawing in which it was pressed and calls
 * it whenever `saved` resolves.
 */
function RenameSheet({ name, close, saved }: { name: string; close: Close; saved: Promise<void> }) {
  const [text, setText] = useState(name)
  return (
    <Sheet title={`rename ${name}`} close={close}>
      <input aria-label="name" value={text} onChange={(event) => setText(event.target.value)} />
      <button type="button" onClick={() => void saved.then(close)}>
        save
      </button>
    </Sheet>
  )
}

/**
 * Both names share one `over` and one `saved`, so an answer awaited by the first sheet can arrive
 * while the second is open.
 */
function Folders({ saved }: { saved: Promise<void> }) {
  const over = useOver<string>()
  return (
    <>
      {['work', 'home'].map((name) => (
        <button key={name} type="button" onClick={() => over.open(name)}>
          {name}
        </button>
      ))}
      <Opened over={over}>{(name, close) => <RenameSheet name={name} close={close} saved={saved} />}</Opened>
    </>
  )
}

test('a late answer closes the sheet that asked, never the next one, which begins afresh', async () => {
  let save = () => {}
  await render(<Folders saved={new Promise((resolve) => (save = resolve))} />)
  await button('work').click()
  await page.getByRole('textbox').fill('office')
  await button('save').click()
  dispatchBack()
  await button('home').click()
  await expect.element(page.getByRole('textbox')).toHaveValue('home')
  save()
  // The promise's callbacks run before this timer, so the old `close` has been called by the time
  // the sheet is looked for.
  await new Promise((resolve) => setTimeout(resolve))
  await expect.element(page.getByRole('dialog', { name: 'rename home' })).toBeVisible()
  await button('save').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

function Chat({ shown }: { shown: boolean }) {
  return (
    <KeepAlivePane active={shown}>
      <Clearing />
    </KeepAlivePane>
  )
}

function Clearing() {
  const confirm = useConfirm()
  const [answer, setAnswer] = useState<boolean>()
  return (
    <button type="button" onClick={async () => setAnswer(await confirm({ message: 'clear?' }))}>
      clear {String(answer)}
    </button>
  )
}

test('a question closes with a no when something else comes in sight', async () => {
  const screen = await render(<Chat shown />)
  await button('clear undefined').click()
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  await screen.rerender(<Chat shown={false} />)
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await screen.rerender(<Chat shown />)
  // `false` shows that the question was answered and that the button kept its state: mounted anew
  // it would read `clear undefined`.
  await expect.element(button('clear false')).toBeVisible()
})

function Letter({ close, mayClose }: { close: Close; mayClose: () => boolean }) {
  return (
    <Sheet title="letter" close={close} mayClose={mayClose}>
      <p>Dear Lin</p>
    </Sheet>
  )
}

function Desk({ mayClose }: { mayClose: () => boolean }) {
  const over = useOver()
  return (
    <>
      <button type="button" onClick={() => over.open(true)}>
        write
      </button>
      <Opened over={over}>{(_, close) => <Letter close={close} mayClose={mayClose} />}</Opened>
    </>
  )
}

test('a sheet that has something to lose is asked, however the user closes it', async () => {
  let isFree = false
  await render(<Desk mayClose={() => isFree} />)
  await button('write').click()
  await button('关闭').click()
  // Back is refused too but counts as handled, hence true although the sheet stays.
  expect(dispatchBack()).toBe(true)
  await expect.element(page.getByText('Dear Lin')).toBeVisible()
  isFree = true
  await button('关闭').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

interface SendingProps {
  close: Close
  hear: (end: (error: string) => void) => void
  /**
   * Reached only once the work has ended: while `isBusy` holds, the sheet says no without asking
   * it.
   */
  mayDrop: LeaveQuestion
}

/** What it does is under way until `end` tells how it went. */
function Sending({ close, hear, mayDrop }: SendingProps) {
  const [view, setView] = useState({ isBusy: true, answers: 0, error: '' })
  // Each drawing hands over a new `end` that counts on from its own `view`; two calls on the same
  // drawing would give the same number.
  hear((error) => setView({ isBusy: false, answers: view.answers + 1, error }))
  return (
    <Sheet title="sending" note={view.answers} close={close} mayClose={() => !view.isBusy && mayDrop()}>
      {view.error && <p role="alert">{view.error}</p>}
    </Sheet>
  )
}

async function send(mayDrop: LeaveQuestion = () => true) {
  const pages = new OpenPages<string>((page) => page)
  const over = new Over(true)
  let end = (_error: string) => {}
  const hear = (how: typeof end) => {
    end = how
  }
  const sending = () => (
    <Opened over={over}>{(_, close) => <Sending close={close} hear={hear} mayDrop={mayDrop} />}</Opened>
  )
  pages.open('office')
  await render(<PageStack list={<p>home</p>} pages={pages} render={sending} />)
  await expect.element(page.getByRole('dialog', { name: 'sending' })).toBeVisible()
  // Looks up `end` at the call, as every drawing replaces it; the first one would count from 0
  // again.
  return { pages, end: (error: string) => end(error) }
}

test.each([
  ['that has worked leads on at once', ''],
  ['that has failed leads on after that was read', 'no network'],
])('whoever is led away from a sheet at work %s, to the latest place', async (_, error) => {
  const { pages, end } = await send()
  // The second arrangement replaces the first while the sheet is still busy, so the way must lead
  // to the chat with Mia.
  for (const chat of ['chat with Lin', 'chat with Mia']) pages.arrange([chat])
  await button('关闭').click()
  expect(pages.snapshot().open).toEqual(['office'])
  end(error)
  // After a failure `mayClose` would say yes as well, yet the move waits until the alert has been
  // closed by hand.
  if (error) {
    await expect.element(page.getByRole('alert')).toBeVisible()
    expect(pages.snapshot().open).toEqual(['office'])
    await button('关闭').click()
  }
  await expect.poll(() => pages.snapshot().open).toEqual(['chat with Mia'])
})

class Work extends Store<{ isBusy: boolean }> {
  end = () => this.change({ isBusy: false })
}

/**
 * `mayClose` is told the `isBusy` of a drawing, so a sheet that isn't redrawn out of sight would
 * go on saying no after its work has ended.
 */
function Working({ work, mayClose }: { work: Work; mayClose: (isBusy: boolean) => boolean }) {
  const { isBusy } = useStore(work)
  return (
    <Sheet title="working" close={closeWith(() => {})} mayClose={() => mayClose(isBusy)}>
      …
    </Sheet>
  )
}

test.each([
  ['ended', true],
  ['ends', false],
])('whoever is led away from a sheet whose work %s out of sight isn’t held up', async (_, hasEnded) => {
  const work = new Work({ isBusy: true })
  const mayClose = vi.fn((isBusy: boolean) => !isBusy)
  const pages = new OpenPages<string>((page) => page)
  pages.open('office')
  const draw = (page: string) => (page === 'office' ? <Working {...{ work, mayClose }} /> : <p>{page}</p>)
  await render(<PageStack list={<p>home</p>} pages={pages} render={draw} />)
  await expect.element(page.getByRole('dialog', { name: 'working' })).toBeVisible()
  pages.open('drive')
  await expect.element(page.getByText('drive')).toBeVisible()
  if (hasEnded) work.end()
  pages.arrange([])
  // In the second case this makes sure that the sheet is asked while the work goes on, and that it
  // ends only afterwards. In the first the `end` below changes nothing.
  await vi.waitFor(() => expect(mayClose).toHaveBeenCalled())
  work.end()
  await expect.poll(() => pages.snapshot().open).toEqual([])
})

test('what else would be lost with a sheet at work is asked about once, however often the sheet changes', async () => {
  let drop = (_isFree: boolean) => {}
  const ask = vi.fn(() => new Promise<boolean>((resolve) => (drop = resolve)))
  const { pages, end } = await send(ask)
  pages.arrange(['chat'])
  end('')
  await expect.poll(() => ask.mock.calls.length).toBe(1)
  // Draws the sheet again, with a new `mayClose`, while the first answer is still awaited.
  end('')
  await expect.element(page.getByRole('status')).toHaveTextContent('2')
  // Twenty turns of the event loop give a second question time to turn up.
  for (let turns = 0; turns < 20; turns++) await new Promise((resolve) => setTimeout(resolve))
  expect(ask).toHaveBeenCalledTimes(1)
  drop(true)
  await expect.poll(() => pages.snapshot().open).toEqual(['chat'])
})
