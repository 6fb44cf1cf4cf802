import {
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { Translate } from '#shared/text/translate.ts'
import { prefersReducedMotion } from '../motion.ts'
import styles from './LongText.module.css'
import { isLongText, textPreview } from './textPreview.ts'

interface Props {
  /** The plain text of a message. */
  text: string
  tr: Translate
  /** The same text as it is drawn, when that is more than plain. */
  children?: ReactNode
}

/** A message that collapses when it is long. */
export const LongText = (props: Props) =>
  isLongText(props.text) ? <CollapsibleText {...props} /> : (props.children ?? props.text)

const takingOver = ['wheel', 'touchstart', 'pointerdown', 'keydown'] as const

/** Keeps a press on the toggle from starting the message's own long press, swipe or tap. */
const stop = (event: SyntheticEvent) => event.stopPropagation()

export function CollapsibleText({ text, tr, children }: Props) {
  const id = useId()
  const whole = useRef<HTMLDivElement>(null)
  const block = useRef<HTMLDivElement>(null)
  const preview = useRef<HTMLDivElement>(null)
  const full = useRef<HTMLDivElement>(null)
  const keepInView = useRef(false)
  const [expanded, setExpanded] = useState(false)
  /** The block's height when the running change began. */
  const [startHeight, setStartHeight] = useState<number>()
  const changing = startHeight !== undefined

  const toggle = (event: MouseEvent<HTMLButtonElement>) => {
    event.stopPropagation()
    const { top, bottom } = event.currentTarget.getBoundingClientRect()
    keepInView.current = expanded && bottom > 0 && top < window.innerHeight
    setStartHeight(block.current!.getBoundingClientRect().height)
    setExpanded(!expanded)
  }

  useLayoutEffect(() => {
    if (startHeight === undefined) return
    const end = () => setStartHeight(undefined)
    const target = (expanded ? full : preview).current!.getBoundingClientRect().height
    if (!block.current?.animate || prefersReducedMotion() || target === startHeight) return end()

    const heights = [{ height: `${startHeight}px` }, { height: `${target}px` }]
    const animation = block.current.animate(heights, {
      duration: 240,
      easing: 'ease-in-out',
      fill: 'forwards',
    })
    animation.onfinish = end
    const letGo = () => {
      keepInView.current = false
    }
    const listening = new AbortController()
    const options = { capture: true, passive: true, signal: listening.signal }
    if (keepInView.current) for (const name of takingOver) window.addEventListener(name, letGo, options)
    return () => {
      listening.abort()
      animation.onfinish = null
      animation.cancel()
    }
  }, [startHeight, expanded])

  useLayoutEffect(() => {
    if (changing || expanded || !keepInView.current) return
    keepInView.current = false
    whole.current?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
  }, [changing, expanded])

  return (
    <div ref={whole}>
      <div ref={block} id={id} className={styles.block} data-changing={changing || undefined}>
        {(!expanded || changing) && (
          <div ref={preview} className={styles.preview} aria-hidden={changing || undefined}>
            {textPreview(text)}
          </div>
        )}
        {(expanded || changing) && (
          <div ref={full} className={children === undefined ? styles.plain : undefined}>
            {children ?? text}
          </div>
        )}
      </div>
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={expanded}
        aria-controls={id}
        onPointerDown={stop}
        onTouchStart={stop}
        onClick={toggle}
      >
        {expanded ? tr('收起') : tr('展开全文')} <span aria-hidden="true">{expanded ? '▴' : '▾'}</span>
      </button>
    </div>
  )
}
