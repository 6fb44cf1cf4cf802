/*
 * Mounts small components that use the Back hooks and sends Back requests through `dispatchBack`,
 * noting in `heard` who took each one. The later tests read the counts of open overlays and nested
 * screens through `Watch`. The handler stack and both counts belong to the module and outlive a
 * render, so what a component adds has to go when it closes or unmounts. Siblings mount in the
 * order they are written, which is why the later one lies on top at first.
 */
import { useLayoutEffect, useState } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import {
  dispatchBack,
  useAnyOverlayOpen,
  useAnySubscreenOpen,
  useBackHandler,
  useBackHandlerWhen,
  useOverlayOpen,
  useSubscreenOpen,
} from './back.ts'
import { PaneShown } from './PaneShown.tsx'

function Page({ onBack }: { onBack: () => void }) {
  useBackHandler(() => {
    onBack()
    return true
  })
  return null
}

function Sheet({ open, onBack }: { open: boolean; onBack: () => void }) {
  useBackHandlerWhen(open, () => {
    onBack()
    return true
  })
  return null
}

test('a hidden pane leaves Back to the screen below, and takes its old place when it returns', async () => {
  const heard: string[] = []
  const screens = (shown: boolean, version: string) => (
    <>
      <Page onBack={() => heard.push('below')} />
      <PaneShown value={shown}>
        <Page onBack={() => heard.push(version)} />
      </PaneShown>
    </>
  )
  const { rerender } = await render(screens(true, 'first'))
  dispatchBack()
  // Hiding the pane leaves its handler on the stack, where it merely answers false, so the request
  // falls through to the page below. That is also how it keeps its place. "second" is never heard,
  // while "third" shows that the handler of the latest render is the one called.
  await rerender(screens(false, 'second'))
  dispatchBack()
  await rerender(screens(true, 'third'))
  dispatchBack()
  expect(heard).toEqual(['first', 'below', 'third'])
})

test('a sheet lies on top each time it opens', async () => {
  const heard: string[] = []
  const sheets = (first: boolean, second: boolean) => (
    <>
      <Sheet open={first} onBack={() => heard.push('first')} />
      <Sheet open={second} onBack={() => heard.push('second')} />
    </>
  )
  const { rerender, unmount } = await render(sheets(true, true))
  dispatchBack()
  // Closing the first sheet takes its handler off, and opening it again pushes it anew, now above
  // the second, which has stayed open throughout. Hence "second" at first and "first" afterwards.
  await rerender(sheets(false, true))
  await rerender(sheets(true, true))
  dispatchBack()
  await rerender(sheets(false, false))
  expect(dispatchBack()).toBe(false)
  await unmount()
  expect(heard).toEqual(['second', 'first'])
})

/** Hears the next Back as soon as the first has closed it. */
function Panel({ hear }: { hear: (isTaken: boolean) => void }) {
  const [open, setOpen] = useState(true)
  useBackHandlerWhen(open, () => {
    setOpen(false)
    return true
  })
  // React runs the layout cleanups of a commit before its new layout effects, so the panel's
  // handler has to be off by now. Were it removed in the cleanup of a plain effect, it would still
  // be there to take this request, and "below" would not be heard.
  useLayoutEffect(() => {
    if (!open) hear(dispatchBack())
  }, [open])
  return null
}

/** The same for something that is gone then. */
function Place({ hear }: { hear: (isTaken: boolean) => void }) {
  const [open, setOpen] = useState(true)
  useLayoutEffect(() => {
    if (!open) hear(dispatchBack())
  }, [open])
  return open && <Page onBack={() => setOpen(false)} />
}

test.each([
  ['has closed', Panel],
  ['is gone', Place],
])('what %s takes no Back from the next thing, however quick that comes', async (_, Opened) => {
  const heard: unknown[] = []
  await render(
    <>
      <Page onBack={() => heard.push('below')} />
      <Opened hear={(isTaken) => heard.push(isTaken)} />
    </>,
  )
  // The state changes outside a React event and is drawn a little later, so the result is polled
  // for. "below" comes before `true` because the page notes the request before `dispatchBack`
  // returns.
  dispatchBack()
  await expect.poll(() => heard).toEqual(['below', true])
})

function Overlay({ open }: { open?: boolean }) {
  useOverlayOpen(open)
  return null
}

function Subscreen({ open }: { open: boolean }) {
  useSubscreenOpen(open)
  return null
}

function Watch() {
  return <output>{`overlay ${useAnyOverlayOpen()}, subscreen ${useAnySubscreenOpen()}`}</output>
}

test.each([
  ['nothing is open', <Overlay key="a" open={false} />, 'overlay false, subscreen false'],
  ['an overlay counts unless told otherwise', <Overlay key="a" />, 'overlay true, subscreen false'],
  [
    'an overlay in a hidden pane does not count',
    <PaneShown key="a" value={false}>
      <Overlay />
    </PaneShown>,
    'overlay false, subscreen false',
  ],
  ['a nested screen counts', <Subscreen key="a" open />, 'overlay false, subscreen true'],
])('%s', async (_, opened, text) => {
  const screen = await render(
    <>
      <Overlay open={false} />
      {opened}
      <Watch />
    </>,
  )
  await expect.element(screen.getByRole('status')).toHaveTextContent(text)
  // With only the watcher left, whatever was counted must have been taken back, or the next case
  // would start from a wrong count.
  await screen.rerender(<Watch />)
  await expect.element(screen.getByRole('status')).toHaveTextContent('overlay false, subscreen false')
})
