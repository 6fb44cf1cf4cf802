import { type RefObject, useEffect } from 'react'
import { keepInSight } from '../../discussion/keepInSight.ts'

/** While somebody answers it, an entry stays in sight above the field, also when the keyboard comes. */
export function useQuestionInSight(area: RefObject<HTMLElement | null>, question: string | undefined) {
  useEffect(() => {
    const element = area.current
    const row = question && element?.querySelector(`[data-comment-id="${CSS.escape(question)}"]`)
    if (element && row) return keepInSight(element, () => row.scrollIntoView({ block: 'nearest' }))
  }, [area, question])
}
