import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { Store } from '#shared/Store.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { useStore } from '#ui/useStore.ts'
import type { WorkView } from './AssistantWork.ts'

interface Props {
  work: Store<WorkView>
  /** The button that ends something. */
  children: ReactNode
}

/** Ends something that the computer does. */
export function EndAction({ work, children }: Props) {
  return <SteadyAction order={useStore(work, orderOf)}>{children}</SteadyAction>
}

/** Takes no press right after the order of a list has changed: another button may have come under the finger. */
export function SteadyAction({ order, children }: { order: string; children: ReactNode }) {
  const place = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => ignoreEarlyTaps(place.current), [order])
  return <span ref={place}>{children}</span>
}

const orderOf = ({ tasks, services, monitors }: WorkView) =>
  JSON.stringify([
    tasks.map((task) => [task.id, isTaskFinished(task)]),
    services.map(({ id, alive }) => [id, alive]),
    monitors.map(({ id }) => id),
  ])
