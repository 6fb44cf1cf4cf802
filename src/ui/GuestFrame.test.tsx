/*
 * Renders GuestFrame in a browser with small pages whose scripts post what they find to their
 * parent. A page is written into the frame after that has loaded, so results come late and are
 * polled for. Where something must not happen, the test waits a fixed while before it looks.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { GuestFrame } from './GuestFrame.tsx'
import { pageAround } from './pageAround.ts'

const page = (script: string) => `<p>guest</p><script>${script}</script>`

test('a foreign page runs without the app’s origin, and only its own messages are heard', async () => {
  const onMessage = vi.fn()
  // The `replace` below puts 1 where the cookie is read. Without an origin of its own the page
  // would get an exception there, and its message would never be posted.
  const html = page(`parent.postMessage([origin, typeof document.cookie], '*')`)
  await render(
    <GuestFrame html={html.replace('typeof document.cookie', '1')} title="guest" onMessage={onMessage} />,
  )
  // A sandboxed page without allow-same-origin has an opaque origin, which reads as the string
  // 'null'.
  await expect.poll(() => onMessage.mock.lastCall?.[0]).toEqual(['null', 1])
  // Its source is the app's own window, which is not within the guest, so it must not be handed
  // on.
  window.postMessage('from the app itself', '*')
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(onMessage).toHaveBeenCalledOnce()
})

test('a foreign page is answered, also with a port', async () => {
  const html = page(
    `addEventListener('message', ({ ports }) => ports[0].postMessage('through the port')); parent.postMessage('hello', '*')`,
  )
  // One end stays here and the other is transferred with the answer. Setting `onmessage` also
  // starts the port, so nothing that arrives is held back.
  const { port1, port2 } = new MessageChannel()
  const heard = new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
  })
  await render(
    <GuestFrame html={html} title="guest" onMessage={(_, answer) => answer('take this', [port2])} />,
  )
  expect(await heard).toBe('through the port')
})

test('no connection past its policy is open to a foreign page, nor to frames that it makes', async () => {
  const tell = (name: string) =>
    `<script>parent.postMessage(['${name}', typeof RTCPeerConnection], '*')</script>`
  // This script stands as a string inside another script, where a plain closing tag would end the
  // outer one. The backslash hides it from the HTML parser, and JavaScript drops it again.
  const quoted = (name: string) => `"${tell(name).replace('</', '<\\/')}"`
  // Four documents report: the page itself, a frame in its markup, one added by script and one in
  // a closed shadow tree. The inner ones post to the guest, which passes their words on, since
  // onMessage gets just what the guest itself has posted.
  const html = `<!doctype html><body>${tell('own')}
    <iframe srcdoc="${tell('written')}"></iframe><div id="host"></div>
    <script>
      addEventListener('message', ({ data }) => parent.postMessage(data, '*'))
      const add = (to, srcdoc) => to.append(Object.assign(document.createElement('iframe'), { srcdoc }))
      add(document.body, ${quoted('made')})
      add(host.attachShadow({ mode: 'closed' }), ${quoted('hidden')})
    </script>`
  const told: unknown[] = []
  await render(<GuestFrame html={html} title="guest" onMessage={(data) => told.push(data)} />)
  const names = ['hidden', 'made', 'own', 'written']
  // The frames load in no fixed order, so the reports are sorted. `typeof` gives 'undefined' when
  // the constructor doesn't exist, where using it would throw.
  await expect.poll(() => told.toSorted()).toEqual(names.map((name) => [name, 'undefined']))
})

test.each([
  ['later', `setTimeout(() => { location.href = 'data:text/html,elsewhere' }, 50)`],
  ['before it is complete', `location.href = 'data:text/html,elsewhere'`],
])('a foreign page that leads itself elsewhere %s is removed', async (_, script) => {
  const onLeave = vi.fn()
  const { container } = await render(<GuestFrame html={page(script)} title="guest" onLeave={onLeave} />)
  // The frame must be seen first, or a page that never showed would pass as one that was removed.
  // GuestFrame lets go at a third load, or when something comes through the port that it sent
  // along with the page.
  expect(container.querySelector('iframe')).not.toBeNull()
  await expect.poll(() => container.querySelector('iframe')).toBeNull()
  expect(onLeave).toHaveBeenCalled()
})

test('a page that keeps the app busy with what it says is removed, also when nobody listens', async () => {
  const onLeave = vi.fn()
  // Twenty million characters every 100 ms, so it is the reading that takes long and not the
  // number of messages. They go to parent.parent, the app's window for a script one frame below
  // the guest: such messages count towards the flood although onMessage doesn't get them.
  const flood = `const long = '好'.repeat(2e7); setInterval(() => parent.parent.postMessage(long, '*'), 100)`
  await render(<GuestFrame html={pageAround(page(flood))} title="guest" onLeave={onLeave} />)
  // More messages may be waiting by then, but leaving a second time does nothing.
  await expect.poll(() => onLeave.mock.calls.length).toBe(1)
})

test('outside a sandbox the guests’ page draws nothing', async () => {
  const frame = document.createElement('iframe')
  // Without the sandbox attribute this page has the app's origin, which is also why its
  // contentDocument can be read below.
  frame.src = '/guest.html'
  document.body.append(frame)
  await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  frame.contentWindow!.postMessage('<p>foreign</p>', '*')
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(frame.contentDocument!.body.textContent).not.toContain('foreign')
  frame.remove()
})
