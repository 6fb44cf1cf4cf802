import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { htmlPreviewFrame } from './htmlPreviewFrame.ts'

test('a web page from outside runs its scripts, without a connection past its policy', async () => {
  const told: unknown[] = []
  const hear = ({ data }: MessageEvent) => void told.push(data)
  window.addEventListener('message', hear)
  const text = "<script>parent.parent.postMessage(['page', typeof RTCPeerConnection], '*')</script>"
  await render(<GuestFrame html={htmlPreviewFrame(text)} title="page" />)
  await expect.poll(() => told).toContainEqual(['page', 'undefined'])
  window.removeEventListener('message', hear)
})
