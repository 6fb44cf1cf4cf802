/*
 * Drives stacks of pages in a real browser and checks the order in which they close, which of them
 * are in sight, where the focus goes and what outlives a change of width. The tests render
 * `PageStack` over one or more `OpenPages` stores, then act through clicks, `dispatchBack` or the
 * store itself, and read the outcome from the page or from `snapshot().open`. React draws a
 * store's change a little later, so polling assertions come before most checks that look only
 * once. The viewport is shared by the tests and starts each one at phone size.
 */
import { useRef, useState } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { PageHeader } from '../kit/PageHeader.tsx'
import { dispatchBack, useAnyOverlayOpen, useBackHandler } from '../layers/back.ts'
import { useLeaveQuestion } from '../layers/leaving.ts'
import { Opened, useOver } from '../layers/Over.tsx'
import { Sheet } from '../sheets/Sheet.tsx'
import { OpenPages } from './OpenPages.ts'
import { PageStack } from './PageStack.tsx'

type Page = 'services' | 'cache'

/**
 * Stands in for the app's tabs: `PageStack` reports an overlay while its pages cover them, and
 * that hides this bar.
 */
const TabBar = () => <nav aria-label="tabs" hidden={useAnyOverlayOpen()} />

function Tab() {
  // The initializer keeps one store for as long as the tab is mounted; a page's name is the page
  // itself.
  const [pages] = useState(() => new OpenPages<Page>((page) => page))
  const open = (next: Page, from?: Page) => () => pages.openFrom(from, next)
  return (
    <div style={{ display: 'flex', height: '100vh' }}>
      <TabBar />
      <PageStack
        list={
          <button type="button" onClick={open('services')}>
            services
          </button>
        }
        pages={pages}
        beside="beneath"
        empty={<p>nothing open</p>}
        render={(shown, back) => (
          <section aria-label={shown}>
            <input aria-label={`note in ${shown}`} />
            <button type="button" onClick={back}>
              back from {shown}
            </button>
            {shown === 'services' && (
              <button type="button" onClick={open('cache', 'services')}>
                cache
              </button>
            )}
          </section>
        )}
      />
    </div>
  )
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Looks once, without waiting. A role query passes over hidden elements, so a hidden bar counts as
 * none.
 */
const hasTabs = () => page.getByRole('navigation', { name: 'tabs' }).query() !== null

// A size set by one test would otherwise stay for the next; 390 is too narrow for two columns,
// 1024 is wide enough.
afterEach(() => page.viewport(390, 844))

test('a page closes step by step, and the one beneath is as it was left', async () => {
  await render(<Tab />)
  // With no page open the stack's Back handler is off, so nobody takes the press.
  expect(dispatchBack()).toBe(false)
  await button('services').click()
  await page.getByRole('textbox', { name: 'note in services' }).fill('half a word')
  expect(hasTabs()).toBe(false)
  await button('cache').click()
  await expect.element(button('back from cache')).toBeVisible()
  // The lower page stays mounted but out of sight, where a role query can't find it; polling gives
  // it time to get there.
  await vi.waitFor(() => expect(page.getByRole('region', { name: 'services' }).query()).toBeNull())
  expect(dispatchBack()).toBe(true)
  // The text was never saved anywhere: it is still there because the layer of services stayed
  // mounted beneath cache.
  await expect.element(page.getByRole('textbox', { name: 'note in services' })).toHaveValue('half a word')
  expect(dispatchBack()).toBe(true)
  await expect.element(button('services')).toBeVisible()
  expect(hasTabs()).toBe(true)
})

test('with room for two, the deepest stand side by side; what is typed outlives the turned screen', async () => {
  // With `beside="beneath"` the left column holds level depth - 1. At depth 1 that is the list,
  // with services on the right and the tabs in sight; at depth 2 it is services beside cache, and
  // the tabs are covered.
  await page.viewport(1024, 768)
  await render(<Tab />)
  await expect.element(page.getByText('nothing open')).toBeVisible()
  await button('services').click()
  await expect.element(button('services')).toBeVisible()
  expect(hasTabs()).toBe(true)
  await button('cache').click()
  await expect.element(page.getByRole('region', { name: 'services' })).toBeVisible()
  expect(hasTabs()).toBe(false)
  const note = page.getByRole('textbox', { name: 'note in cache' })
  await note.fill('half a word')
  // Only the side of each layer changes here. If turning the screen mounted the pages anew, the
  // note would come back empty.
  await page.viewport(390, 844)
  await expect.element(note).toHaveValue('half a word')
  await vi.waitFor(() => expect(page.getByRole('region', { name: 'services' }).query()).toBeNull())
  await page.viewport(1024, 768)
  // Services stands on the left and isn't on top, so a press on its button becomes a Back, which
  // closes cache first. Services itself has to stay.
  await button('back from services').click()
  await expect.element(page.getByRole('region', { name: 'services' })).toBeVisible()
  expect(page.getByRole('region', { name: 'cache' }).query()).toBeNull()
})

test('a page keeps clear of the camera at the side of a turned phone, and pages in it need not', async () => {
  const clear = (name: string) => page.getByRole('region', { name }).element().getBoundingClientRect()
  // Set on the root element, which outlives the rendered tree, so it has to be removed when the
  // test ends, even if it fails.
  document.documentElement.style.setProperty('--safe-left', '47px')
  onTestFinished(() => void document.documentElement.style.removeProperty('--safe-left'))
  const [outer, inner] = [0, 1].map(() => new OpenPages<string>((page) => page))
  // Both stores are filled before the render, so the inner stack is drawn inside a page of the
  // outer one from the start.
  outer!.open('room')
  inner!.open('note')
  await render(
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageStack
        list={<p>tabs</p>}
        pages={outer!}
        render={() => (
          <PageStack list={<p>notes</p>} pages={inner!} render={(name) => <section aria-label={name} />} />
        )}
      />
    </div>,
  )
  // The inset may count once only: if both stacks kept clear of the camera, the left edge would be
  // at 94.
  await vi.waitFor(() => expect(clear('note').left).toBe(47))
})

function Letter({ mayLeave, back }: { mayLeave: () => boolean; back: () => void }) {
  // The question stands for as long as the letter is mounted; false from `mayLeave` keeps the page
  // open.
  useLeaveQuestion(true, mayLeave)
  return (
    <button type="button" onClick={back}>
      back
    </button>
  )
}

test('a page may ask before it is left, by Back as by its own button', async () => {
  // Read through a closure at the moment of asking, so changing it later needs no new render.
  let isSure = false
  const pages = new OpenPages<string>((page) => page)
  pages.open('letter')
  await render(
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageStack
        list={<p>mails</p>}
        pages={pages}
        render={(_, back) => <Letter mayLeave={() => isSure} back={back} />}
      />
    </div>,
  )
  await button('back').click()
  // True although the page stays: the stack has taken the press, and nothing behind it may act on
  // the same Back.
  expect(dispatchBack()).toBe(true)
  expect(pages.snapshot().open).toEqual(['letter'])
  isSure = true
  await button('back').click()
  await expect.element(page.getByText('mails')).toBeVisible()
  expect(dispatchBack()).toBe(false)
})

function Folder({ close }: { close: () => boolean }) {
  useBackHandler(close)
  return <p>folder</p>
}

test('what is open in a page from its first moment closes before the page', async () => {
  const pages = new OpenPages<string>((page) => page)
  // True means that the folder took the Back, false hands it on. So the first press ends at the
  // folder, and the second reaches the page.
  const close = vi.fn().mockReturnValueOnce(true).mockReturnValue(false)
  const files = () => <Folder close={close} />
  await render(<PageStack list={<p>mails</p>} pages={pages} render={files} />)
  // Opened after the stack is mounted, so the folder's handler arrives in the same render that
  // turns on the stack's own. The folder must still be asked first.
  pages.open('files')
  await expect.element(page.getByText('folder')).toBeVisible()
  expect(dispatchBack()).toBe(true)
  expect(pages.snapshot().open).toEqual(['files'])
  expect(dispatchBack()).toBe(true)
  expect(pages.snapshot().open).toEqual([])
})

function Search({ back }: { back: () => void }) {
  // Takes the press before the stack does, and closes the page by the same `back` as the button.
  useBackHandler(() => {
    back()
    return true
  })
  return (
    <button type="button" onClick={back}>
      back
    </button>
  )
}

test('a page that answers Back itself closes once, however often it is pressed before it has gone', async () => {
  const pages = new OpenPages<string>((page) => page)
  for (const name of ['mails', 'search']) pages.open(name)
  await render(<PageStack list={<p>home</p>} pages={pages} render={(_, back) => <Search back={back} />} />)
  const pressed = button('back').element() as HTMLElement
  // No await between the clicks, so the second hits a button whose page has already left the
  // store. It may neither close mails nor turn into a Back, which would call this same `back`
  // again.
  for (const _ of [1, 2]) pressed.click()
  expect(pages.snapshot().open).toEqual(['mails'])
})

function AskingOffice({ pages }: { pages: OpenPages<string> }) {
  // Open from the first render, without anybody pressing anything.
  const asking = useOver(true)
  const draw = (name: string) => (
    <>
      <p>{name}</p>
      <Opened over={asking}>
        {(_, close) => (
          <Sheet title="question" close={close}>
            yes or no
          </Sheet>
        )}
      </Opened>
    </>
  )
  return <PageStack list={<p>office</p>} pages={pages} render={draw} />
}

test('so do a sheet and a page that lie over it from that moment', async () => {
  const rooms = new OpenPages<string>((page) => page)
  const papers = new OpenPages<string>((page) => page)
  // The paper is there before the office opens, so room, paper and sheet all appear in one render.
  // Back must still take them from the top: sheet, vote, office.
  papers.open('vote')
  await render(<PageStack list={<p>mails</p>} pages={rooms} render={() => <AskingOffice pages={papers} />} />)
  rooms.open('office')
  const sheet = page.getByRole('dialog', { name: 'question' })
  await expect.element(sheet).toBeVisible()
  dispatchBack()
  // Each wait lets one layer go before the next press, so that three presses meet three different
  // layers.
  await expect.element(sheet).not.toBeInTheDocument()
  dispatchBack()
  await expect.element(page.getByText('vote')).not.toBeInTheDocument()
  await expect.element(page.getByText('office')).toBeVisible()
  dispatchBack()
  await expect.element(page.getByText('office')).not.toBeInTheDocument()
})

function Chats({ pages, showsList }: { pages: OpenPages<string>; showsList?: boolean }) {
  return (
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageStack
        list={
          <button type="button" onClick={() => pages.openFrom(undefined, 'lin')}>
            lin
          </button>
        }
        pages={pages}
        beside="list"
        showsList={showsList}
        render={(name) => <p>page of {name}</p>}
      />
    </div>
  )
}

test('a list that stays beside its pages can be used, however deep they lie, and shows alone when wanted', async () => {
  await page.viewport(1024, 768)
  const pages = new OpenPages<string>((page) => page)
  const screen = await render(<Chats pages={pages} />)
  // At depth 3 the list keeps the left and ming the right, while emma and zhou are hidden.
  for (const name of ['emma', 'zhou', 'ming']) pages.open(name)
  await expect.element(page.getByText('page of ming')).toBeVisible()
  // Zhou is still in the document, so the check is for visibility and not for absence.
  expect(page.getByText('page of zhou').element().checkVisibility({ contentVisibilityAuto: true })).toBe(
    false,
  )
  await button('lin').click()
  await expect.element(page.getByText('page of lin')).toBeVisible()
  // Opening from the list, with no page as the origin, replaces all three pages instead of adding
  // a fourth.
  expect(pages.snapshot().open).toEqual(['lin'])
  // Counts as depth 0 although lin is still in the store, so the stack leaves Back alone.
  await screen.rerender(<Chats pages={pages} showsList />)
  await button('lin').click()
  expect(dispatchBack()).toBe(false)
})

function Mails() {
  const [pages] = useState(() => new OpenPages<string>((page) => page))
  // Holds the `back` of the page whose send button was pressed last, and is shared by all pages
  // here, so one page can fire the way back of another.
  const late = useRef(() => {})
  const open = (name: string) => () => pages.open(name)
  return (
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageStack
        list={
          <button type="button" onClick={open('letter')}>
            letter
          </button>
        }
        pages={pages}
        render={(name, back) => (
          <>
            <PageHeader title={`page of ${name}`} onBack={back} />
            <button type="button" onClick={() => (late.current = back)}>
              send {name}
            </button>
            <button type="button" onClick={open('call')}>
              call from {name}
            </button>
            <button type="button" onClick={() => setTimeout(late.current)}>
              answer in {name}
            </button>
            <div inert>
              <div role="dialog" aria-label="drawer" tabIndex={-1} />
            </div>
          </>
        )}
      />
    </div>
  )
}

test('an answer that comes late closes the page that asked, and no other one', async () => {
  await render(<Mails />)
  await button('letter').click()
  await button('send letter').click()
  await button('call from letter').click()
  // Runs the letter's `back` from a timer, outside any press, while call lies on top. It must take
  // the letter out from beneath and leave call standing.
  await button('answer in call').click()
  await expect.element(button('send call')).toBeVisible()
  await button('返回').click()
  // The same name but a new visit; the `back` still held belongs to the earlier one and must not
  // close this page.
  await button('letter').click()
  await button('answer in letter').click()
  await expect.element(button('send letter')).toBeVisible()
  // Nothing is expected to change, and polling would pass at once, so the timer gets 50 ms to do
  // harm first.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(button('send letter')).toBeVisible()
})

test('the focus goes to the page that opens, and back to what has opened it', async () => {
  await render(<Mails />)
  await button('letter').click()
  // The page's own element takes the focus, named by its heading, and not a control in it or the
  // inert dialog. From there Tab reaches the header's button first.
  await expect.element(page.getByRole('group', { name: 'page of letter' })).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(button('返回')).toHaveFocus()
  await button('call from letter').click()
  await expect.element(page.getByRole('group', { name: 'page of call' })).toHaveFocus()
  dispatchBack()
  await expect.element(button('call from letter')).toHaveFocus()
  dispatchBack()
  await expect.element(button('letter')).toHaveFocus()
})

function Office({ offices, papers }: { offices: OpenPages<string>; papers: OpenPages<string> }) {
  return (
    <PageStack
      list={<p>tabs</p>}
      pages={offices}
      render={() => (
        <PageStack
          list={<p>office</p>}
          pages={papers}
          render={(name) => <Letter mayLeave={() => name !== 'unsent'} back={() => {}} />}
        />
      )}
    />
  )
}

test('what is under way deep inside is asked by whatever closes a page around it, as long as it is open', async () => {
  const [offices, papers] = [0, 1].map(() => new OpenPages<string>((page) => page)) as [
    OpenPages<string>,
    OpenPages<string>,
  ]
  await render(<Office offices={offices} papers={papers} />)
  offices.open('office')
  papers.open('unsent')
  // The question exists only once the letter is mounted, so closing the office before this would
  // meet no objection.
  await expect.element(button('back')).toBeVisible()
  offices.arrange([])
  expect(offices.snapshot().open).toEqual(['office'])
  // No wait follows: the question must stop counting as soon as the paper leaves the store, not
  // when React removes the letter.
  papers.closeAll()
  offices.arrange([])
  expect(offices.snapshot().open).toEqual([])
})

function Friends() {
  const over = useOver()
  return (
    <>
      <button type="button" onClick={() => over.open(true)}>
        add
      </button>
      <Opened over={over}>
        {(_, close) => (
          <Sheet title="add a friend" close={close}>
            <input aria-label="name" />
          </Sheet>
        )}
      </Opened>
    </>
  )
}

test('a sheet over the list stands behind a chat that opens beside it, and is as it was left after that', async () => {
  await page.viewport(1024, 768)
  // Pages are objects here, named by their chat, so a second `{ chat: 'Lin' }` is another object
  // for the same page.
  const pages = new OpenPages<{ chat: string }>(({ chat }) => chat)
  await render(
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageStack
        list={<Friends />}
        pages={pages}
        beside="list"
        render={({ chat }) => <section aria-label={chat} />}
      />
    </div>,
  )
  pages.open({ chat: 'Lin' })
  await button('add').click()
  const sheet = page.getByRole('dialog', { name: 'add a friend' })
  await sheet.getByRole('textbox').fill('half a na')
  // One stands there already, and the other is new.
  for (const chat of ['Lin', 'Mia']) {
    pages.open({ chat })
    await expect.element(sheet).not.toBeInTheDocument()
    await expect.element(page.getByRole('region', { name: chat })).toBeInTheDocument()
    // Narrow and wide again hides the list and shows it once more, which must not bring the sheet
    // back over it.
    await page.viewport(390, 844)
    await page.viewport(1024, 768)
    await expect.element(button('add')).toBeVisible()
    expect(sheet.query()).toBeNull()
    // The chat was opened after the sheet, so it answers Back; once it is gone, the sheet returns
    // with its text.
    expect(dispatchBack()).toBe(true)
    await expect.element(sheet.getByRole('textbox')).toHaveValue('half a na')
  }
})
