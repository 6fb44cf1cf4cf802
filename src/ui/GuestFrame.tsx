import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { monotonicClock, systemClock } from '#platform/clock.ts'
import { Flood } from './Flood.ts'

interface Props {
  /** A whole page, which may run scripts of its own. */
  html: string
  title: string
  className?: string
  style?: CSSProperties
  /** What the page posts to its parent, of any shape; `answer` posts something back, ports included. */
  onMessage?: (data: unknown, answer: GuestAnswer) => void
  /** The page is gone: it led itself elsewhere, or left the app no time for anything else. */
  onLeave?: () => void
}

export type GuestAnswer = (data: unknown, ports?: MessagePort[]) => void

/** Whether it is the guest who spoke, or a frame within it: those reach the app's window, too. */
function isWithin(speaker: MessageEventSource | null, guest: Window) {
  let page = speaker as Window | null
  while (page && page !== guest && page !== page.parent) page = page.parent
  return page === guest
}

/** The empty frame loads, then the page that was written into it. */
const ownLoads = 2

/** Somebody else's page, without the app's origin, storage and network rights. It can't lead itself elsewhere. */
export const GuestFrame = (props: Props) => <EarlyGuestFrame key={props.html} {...props} />

/** A `GuestFrame` for a page that is yet to come: the frame is there by then, which takes a slow phone a while. */
export function EarlyGuestFrame({
  html,
  onMessage,
  onLeave,
  ...looks
}: Omit<Props, 'html'> & { html: string | undefined }) {
  const frame = useRef<HTMLIFrameElement>(null)
  const loads = useRef(0)
  const isWritten = useRef(false)
  const [isThere, setThere] = useState(false)
  const [hasLeft, setHasLeft] = useState(false)
  const leave = () => {
    if (hasLeft) return
    setHasLeft(true)
    onLeave?.()
  }
  const heard = useEffectEvent((event: MessageEvent, flood: Flood) => {
    const guest = frame.current?.contentWindow
    if (!guest || !isWithin(event.source, guest)) return
    flood.heard(event)
    if (event.source === guest)
      onMessage?.(event.data, (answer, ports = []) => guest.postMessage(answer, '*', ports))
  })
  const left = useEffectEvent(leave)
  useEffect(() => {
    // In a flood nothing would be drawn later.
    const flood = new Flood(() => flushSync(() => left()), systemClock, monotonicClock)
    const listener = (event: MessageEvent) => heard(event, flood)
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [])

  useEffect(() => {
    if (!isThere || html === undefined || isWritten.current) return
    isWritten.current = true
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => left()
    frame.current?.contentWindow?.postMessage(html, '*', [port2])
  }, [isThere, html])

  const loaded = () => {
    loads.current++
    setThere(true)
    if (loads.current > ownLoads) leave()
  }
  if (hasLeft) return null
  return (
    <iframe
      ref={frame}
      {...looks}
      src={`${import.meta.env.BASE_URL}guest.html`}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      onLoad={loaded}
    />
  )
}
