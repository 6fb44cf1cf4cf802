import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'

interface Props {
  /** A whole page, which may run scripts of its own. */
  html: string
  title: string
  className?: string
  style?: CSSProperties
  /** What the page posts to its parent, of any shape; `answer` posts something back, ports included. */
  onMessage?: (data: unknown, answer: GuestAnswer) => void
  /** The page led itself elsewhere, and is gone. */
  onLeave?: () => void
}

export type GuestAnswer = (data: unknown, ports?: MessagePort[]) => void

/** The empty frame loads, then the page that was written into it. */
const ownLoads = 2

/** Somebody else's page, without the app's origin, storage and network rights. It can't lead itself elsewhere. */
export const GuestFrame = (props: Props) => <EarlyGuestFrame key={props.html} {...props} />

/** The same for a page that is yet to come: the frame is there by then, which takes a slow phone a while. */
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
    setHasLeft(true)
    onLeave?.()
  }
  const heard = useEffectEvent(({ source, data }: MessageEvent) => {
    const guest = frame.current?.contentWindow
    if (guest && source === guest)
      onMessage?.(data, (answer, ports = []) => guest.postMessage(answer, '*', ports))
  })
  useEffect(() => {
    const listener = (event: MessageEvent) => heard(event)
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [])

  const left = useEffectEvent(leave)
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
