/*
 * Runs pages made by `htmlPreviewFrame` in a rendered `GuestFrame` and listens to what their
 * scripts post. The messages go up two frames, hence `parent.parent`, and gather in `told`, which
 * is polled because a frame loads in its own time.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { htmlPreviewFrame } from './htmlPreviewFrame.ts'

test('a web page from outside runs its scripts, without a connection past its policy', async () => {
  const told: unknown[] = []
  const hear = ({ data }: MessageEvent) => void told.push(data)
  window.addEventListener('message', hear)
  // The fetch rules of a content policy don't cover peer connections, so the constructor itself
  // has to be missing.
  const text = "<script>parent.parent.postMessage(['page', typeof RTCPeerConnection], '*')</script>"
  await render(<GuestFrame html={htmlPreviewFrame(text)} title="page" />)
  await expect.poll(() => told).toContainEqual(['page', 'undefined'])
  window.removeEventListener('message', hear)
})

test('what plays in such a page pauses when another room is in sight', async () => {
  const told: unknown[] = []
  const hear = ({ data }: MessageEvent) => void told.push(data)
  window.addEventListener('message', hear)
  // The page's own `pause` is replaced by a message, so nothing has to play.
  const text = `<audio></audio><script>
    document.querySelector('audio').pause = () => parent.parent.postMessage('pause', '*')
    parent.parent.postMessage('here', '*')
  </script>`
  const inRoom = (isShown: boolean) => (
    <div style={{ height: 400 }}>
      <KeepAlivePane active={isShown}>
        <GuestFrame html={htmlPreviewFrame(text)} title="page" />
      </KeepAlivePane>
    </div>
  )
  const { rerender } = await render(inRoom(true))
  // Once this has come, `pause` is replaced, and hiding the room can't be too early.
  await expect.poll(() => told).toContain('here')
  expect(told).not.toContain('pause')
  await rerender(inRoom(false))
  await expect.poll(() => told).toContain('pause')
  window.removeEventListener('message', hear)
})
