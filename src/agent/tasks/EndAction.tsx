import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { Store } from '#shared/Store.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { useStore } from '#ui/useStore.ts'
import type { WorkView } from './BackgroundWork.ts'

interface Props {
  work: Store<WorkView>
  /** The button that ends something. */
  children: ReactNode
}

/** Takes no press right after the list has changed: another thing's button may have come under the finger. */
export function EndAction({ work, children }: Props) {
  const place = useRef<HTMLSpanElement>(null)
  const order = useStore(work, orderOf)
  useLayoutEffect(() => ignoreEarlyTaps(place.current), [order])
  return <span ref={place}>{children}</span>
}

const orderOf = ({ tasks, services, monitors }: WorkView) =>
  JSON.stringify([
    tasks.map((task) => [task.id, isTaskFinished(task)]),
    services.map(({ id, alive }) => [id, alive]),
    monitors.map(({ id }) => id),
  ])
