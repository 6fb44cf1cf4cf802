import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

const nearEnd = 48

/** Keeps the end of a growing list in sight, until somebody scrolls away from it. */
export function useFollowedEnd<Element extends HTMLElement>(signature: string) {
  const list = useRef<Element>(null)
  const [isAway, setIsAway] = useState(false)
  const toEnd = () => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
    setIsAway(false)
  }
  const follow = useEffectEvent(() => isAway || toEnd())
  useLayoutEffect(() => {
    void signature
    follow()
  }, [signature])
  const onScroll = () => {
    const element = list.current
    if (element) setIsAway(element.scrollHeight - element.scrollTop - element.clientHeight >= nearEnd)
  }
  return { list, isAway, toEnd, onScroll }
}
