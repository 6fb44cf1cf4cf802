/*
 * Picks the conversation that belongs to the open space and hands the same thread and place to the
 * orb and to the sheet, which is there only while the layer is open. Opening the orb and an answer
 * in the sheet both set off one shared bounce. The effects tie the thread to what is on screen.
 */
import { useEffect } from 'react'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../people/People.ts'
import { openSpace, spacesOf } from '../spaces/Spaces.ts'
import type { Workbench } from '../Workbench.ts'
import styles from './AssistantOrb.module.css'
import { AssistantOrb } from './AssistantOrb.tsx'
import { AssistantSheet } from './AssistantSheet.tsx'
import { assistantThreadsOf } from './AssistantThreads.ts'
import { useBriefly } from './useBriefly.ts'
import { useOrbPlace } from './useOrbPlace.ts'

const bounceMs = 680

/** The assistant that floats over a group's workbench, and the conversation with it. */
export function WorkbenchAssistant({ workbench }: { workbench: Workbench }) {
  const isWide = useWideLayout()
  const { of, takeOver } = assistantThreadsOf(workbench)
  const thread = of(useStore(spacesOf(workbench), openSpace))
  const talking = useOver()
  const isOpen = useStore(talking, ({ now }) => now !== undefined)
  const [isBouncing, bounce] = useBriefly(bounceMs)
  const place = useOrbPlace(workbench.surroundings.keyValue, isWide)
  const workingCount = useStore(peopleOf(workbench), ({ focus }) => focus.workingSavers.size)
  // show() hands back its own undo, which React runs on closing or on a change of thread, so
  // answers count as unread again.
  useEffect(() => (isOpen ? thread.show() : undefined), [isOpen, thread])
  // Hands leave over as the cleanup without calling it: sent previews are released when the thread
  // changes or the assistant goes, while staged pictures stay.
  useEffect(() => thread.images.leave, [thread])
  useEffect(takeOver, [thread, takeOver])

  const open = () => {
    // An empty conversation bounces too; only a failure as the last message keeps the orb still.
    if (!thread.snapshot().messages.at(-1)?.error) bounce()
    talking.open(true)
  }
  return (
    <>
      <div ref={place.area} className={styles.area} />
      <AssistantOrb
        thread={thread}
        place={place}
        isOpen={isOpen}
        isBouncing={isBouncing}
        workingCount={workingCount}
        onOpen={open}
        onClose={talking.clear}
      />
      <Opened over={talking}>
        {(_, close) => (
          <AssistantSheet
            workbench={workbench}
            thread={thread}
            place={place}
            isWide={isWide}
            isBouncing={isBouncing}
            onAnswered={bounce}
            onClose={close}
          />
        )}
      </Opened>
    </>
  )
}
