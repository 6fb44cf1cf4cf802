import '../../src/ui/theme/themes.css'
import '../../src/ui/theme/scales.css'
import '../../src/ui/theme/base.css'
import { createRoot } from 'react-dom/client'
import { AssistantMarkdown, StreamingMarkdown } from '#agent/render/markdown/AssistantMarkdown.tsx'
import { longReply } from './longReply.ts'

export interface Frames {
  /** Milliseconds from one frame to the next. */
  frames: number[]
  /** The frame in which the finished message takes the place of the streamed one. */
  finish: number
}

const scroller = document.createElement('div')
scroller.style.cssText = 'height:100vh;overflow:auto;padding:16px'
document.getElementById('root')!.append(scroller)
const root = createRoot(scroller)

const nextFrame = () => new Promise<number>(requestAnimationFrame)
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function stream(length: number, pieces: number): Promise<Frames> {
  const text = longReply(length)
  root.render(<StreamingMarkdown text="$x$" />)
  await pause(1500)
  const frames: number[] = []
  let last = await nextFrame()
  const frame = async () => {
    const now = await nextFrame()
    frames.push(now - last)
    last = now
  }
  for (let piece = 1; piece <= pieces; piece++) {
    root.render(<StreamingMarkdown text={text.slice(0, (text.length * piece) / pieces)} />)
    if (!location.search) scroller.scrollTop = scroller.scrollHeight
    await frame()
  }
  await pause(1000)
  last = await nextFrame()
  root.render(<AssistantMarkdown text={text} />)
  const swap: number[] = []
  for (let i = 0; i < 20; i++) {
    const now = await nextFrame()
    swap.push(now - last)
    last = now
  }
  return { frames, finish: Math.max(...swap) }
}

Object.assign(window, { stream })
Object.assign(window, {
  baseline: async () => {
    scroller.replaceChildren()
    const text = longReply(50000)
    const frames: number[] = []
    let last = await nextFrame()
    let p = document.createElement('p')
    for (let i = 0; i < 500; i++) {
      if (i % 4 === 0) {
        p = document.createElement('p')
        const g = document.createElement('div')
        g.style.cssText = 'content-visibility:auto;contain-intrinsic-size:auto 100px'
        g.append(p)
        scroller.append(g)
      }
      p.textContent += text.slice(i * 100, i * 100 + 100)
      scroller.scrollTop = scroller.scrollHeight
      const now = await nextFrame()
      frames.push(now - last)
      last = now
    }
    return { frames, finish: 0 }
  },
})
