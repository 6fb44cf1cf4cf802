import '../../src/ui/theme/themes.css'
import '../../src/ui/theme/scales.css'
import '../../src/ui/theme/base.css'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { TranscriptMessage } from '#agent/render/TranscriptMessage.tsx'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { longReply, reply } from './longReply.ts'

const scroller = document.createElement('div')
scroller.style.cssText = 'height:100vh;overflow:hidden auto;background:var(--bg-soft)'
document.getElementById('root')!.append(scroller)
const sheet = document.createElement('style')
sheet.textContent = '.thread{padding:16px} .thread>*+*{margin-top:16px}'
document.head.append(sheet)
const root = createRoot(scroller)

const show = (content: ReactNode) => root.render(<div className="thread">{content}</div>)

const nextFrame = () => new Promise<number>(requestAnimationFrame)
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** How many milliseconds each frame took while `step` was called in it. */
async function measure(frames: number, step: (frame: number) => void) {
  const times: number[] = []
  let last = await nextFrame()
  for (let frame = 0; frame < frames; frame++) {
    step(frame)
    const now = await nextFrame()
    times.push(now - last)
    last = now
  }
  return times
}

const say = (id: string, role: 'user' | 'assistant', text: string): SessionMessage => ({
  id,
  role,
  content: [{ type: 'text', text }],
  createdAt: 0,
})

const conversation = (count: number) =>
  Array.from({ length: count }, (_, n) => {
    const message =
      n % 2 ? say(`a${n}`, 'assistant', reply(n)) : say(`u${n}`, 'user', `第 ${n} 个问题：为什么慢？`)
    return <TranscriptMessage key={message.id} message={message} />
  })

const scenes = {
  /** What is fetched on first use is there before the measurement, as in a conversation that has gone on for a while. */
  async warmUp() {
    show(<TranscriptMessage message={say('warm', 'assistant', reply(1))} />)
    await pause(2000)
  },

  async stream(bytes: number, pieces: number, above = 0) {
    const text = longReply(bytes)
    const messages = conversation(above)
    show(messages)
    await pause(above * 30)
    return measure(pieces, (piece) => {
      const written = say('reply', 'assistant', text.slice(0, (text.length * (piece + 1)) / pieces))
      show([...messages, <TranscriptMessage key="reply" message={{ ...written, live: { growing: true } }} />])
      scroller.scrollTop = scroller.scrollHeight
    })
  },

  /** The stored message takes the place of the streamed one. */
  async finish(bytes: number) {
    await pause(1000)
    const message = say('reply', 'assistant', longReply(bytes))
    return measure(30, (frame) => frame === 0 && show([<TranscriptMessage key="reply" message={message} />]))
  },

  async fill(count: number) {
    show(conversation(count))
    await pause(3000)
    scroller.scrollTop = scroller.scrollHeight
    await pause(1000)
  },
}

export type Scenes = typeof scenes
Object.assign(window, { scenes })
