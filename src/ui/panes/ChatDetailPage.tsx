import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { keepTabInside } from '../layers/modalFocus.ts'
import { useOpenLayer } from '../layers/openLayers.ts'
import styles from './ChatDetailPage.module.css'
import { pushPage } from './pushMotion.ts'

export interface DetailPageHandle {
  /** Lets the page slide out; `done` then takes it away. */
  pop: (done: () => void) => void
}

interface Props {
  ref?: Ref<DetailPageHandle>
  className?: string
  /** Names the page to assistive technology. */
  title: string
  /** What takes the focus afterwards; else what had it before. */
  returnFocus?: RefObject<HTMLElement | null>
  /** It is a part of the page beneath, not a dialog over it. */
  page?: boolean
  children: ReactNode
}

/** A page of full height that slides in over another one. */
export function ChatDetailPage({ ref, className = '', title, returnFocus, page = false, children }: Props) {
  const element = useRef<HTMLDivElement>(null)
  const motion = useRef<ReturnType<typeof pushPage>>(undefined)
  const focusedBefore = useRef<Element>(null)
  const isPopping = useRef(false)

  useLayoutEffect(() => {
    const container = element.current!
    focusedBefore.current = document.activeElement
    container.querySelector('button')?.focus({ preventScroll: true })
    const pushed = pushPage(container)
    motion.current = pushed
    return pushed.stop
  }, [])

  useLayoutEffect(() => {
    const container = element.current!
    if (page) return
    const pressed = (event: KeyboardEvent) => {
      if (event.key === 'Tab' && !event.defaultPrevented) keepTabInside(event, container)
    }
    container.addEventListener('keydown', pressed)
    return () => container.removeEventListener('keydown', pressed)
  }, [page])

  useOpenLayer('column', { open: !page })

  useImperativeHandle(ref, () => ({
    pop(done) {
      if (isPopping.current) return
      isPopping.current = true
      motion.current?.pop(() => {
        done()
        const target = returnFocus?.current ?? focusedBefore.current
        if (target instanceof HTMLElement) target.focus({ preventScroll: true })
      })
    },
  }))

  const meaning = page
    ? { role: 'region', 'aria-label': title }
    : { role: 'dialog', 'aria-modal': true, 'aria-label': title }
  return (
    <div ref={element} {...meaning} className={`${styles.page} ${className}`}>
      {children}
    </div>
  )
}

/** Lets a page slide out before it goes; without one the change comes at once. */
export function popDetailPage(page: RefObject<DetailPageHandle | null>, change: () => void) {
  if (page.current) page.current.pop(change)
  else change()
}
