/*
 * Puts the conversation into one of two frames, a sheet at the bottom or a popover beside the orb,
 * and connects its buttons to the thread. Head, messages and composer are built once as content
 * and handed to whichever frame isWide selects. Questions, retries and sends all pass through
 * follow, which reports an answer to the parent. Messages and draft live in the thread, so closing
 * the sheet loses neither.
 */
import { type ReactNode, useRef } from 'react'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import { SheetBackdrop } from '#ui/sheets/SheetBackdrop.tsx'
import { navigationOf } from '../screen/Navigation.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { AssistantComposer } from './AssistantComposer.tsx'
import { AssistantHead } from './AssistantHead.tsx'
import styles from './AssistantSheet.module.css'
import type { AssistantThread } from './AssistantThread.ts'
import { Conversation } from './Conversation.tsx'
import type { AssistantMessage } from './messages.ts'
import { popoverPlace } from './orbPlace.ts'
import type { OrbPlace } from './useOrbPlace.ts'

interface Props {
  workbench: Workbench
  thread: AssistantThread
  place: OrbPlace
  isWide: boolean
  isBouncing: boolean
  onAnswered: () => void
  onClose: () => void
}

/** The conversation with the assistant: from the bottom edge, or beside the orb where there is room. */
export function AssistantSheet(props: Props) {
  const { isBouncing, isWide, onAnswered, onClose, place, thread, workbench } = props
  const tr = useWorkbenchTr()
  const confirm = useConfirm()
  // The thread resolves to false when a question was refused, stopped or failed, so onAnswered
  // runs for real answers alone.
  const follow = async (asking: Promise<boolean>) => {
    if (await asking) onAnswered()
  }
  // The failure loses its mayBeDone mark before the sheet closes, so on return its row can offer a
  // retry instead of leading to the tasks again.
  const showTasks = (failure: AssistantMessage) => {
    thread.sawTasks(failure)
    onClose()
    navigationOf(workbench).showTasks()
  }
  const clear = async () => {
    const isMeant = await confirm({
      title: `${tr('清空对话')}？`,
      message: tr('删除后不可恢复。'),
      confirmText: tr('清空'),
      danger: true,
    })
    // Nothing is touched before the user agrees. The thread's own clear leaves staged pictures
    // alone, hence the separate call for them; it also gives up a waiting question but keeps the
    // typed text.
    if (!isMeant) return
    thread.images.clear()
    thread.clear()
  }
  const content = (
    <>
      <AssistantHead
        workbench={workbench}
        thread={thread}
        isBouncing={isBouncing}
        onClear={() => void clear()}
        onClose={onClose}
      />
      <Conversation
        files={workbench.files}
        thread={thread}
        onAsk={(question) => void follow(thread.ask(question))}
        onRetry={(failure) => void follow(thread.retry(failure))}
        onTasks={showTasks}
      />
      <AssistantComposer workbench={workbench} thread={thread} onSend={() => void follow(thread.send())} />
    </>
  )
  // Crossing this width swaps the component type around the content, so React mounts it anew and
  // state held inside those components starts over.
  if (isWide)
    return (
      <Popover place={place} onClose={onClose}>
        {content}
      </Popover>
    )
  return (
    <SheetBackdrop close={onClose}>
      <BottomSheet>{content}</BottomSheet>
    </SheetBackdrop>
  )
}

function BottomSheet({ children }: { children: ReactNode }) {
  const tr = useWorkbenchTr()
  return (
    <div
      role="dialog"
      aria-modal="true"
      aria-label={tr('工作台小助手')}
      tabIndex={-1}
      className={styles.sheet}
    >
      <div className={styles.grabber} />
      {children}
    </div>
  )
}

/**
 * Unlike the bottom sheet, it has no backdrop and does not claim to be modal. useDialog gets the
 * panel and onClose, and the position is worked out from the orb's place at each render.
 */
function Popover({
  place: { point, side, size },
  onClose,
  children,
}: {
  place: OrbPlace
  onClose: () => void
  children: ReactNode
}) {
  const tr = useWorkbenchTr()
  const panel = useRef<HTMLDivElement>(null)
  useDialog(panel, onClose, { kind: 'menu' })
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={tr('工作台小助手')}
      tabIndex={-1}
      className={styles.popover}
      style={popoverPlace(size, point, side)}
    >
      {children}
    </div>
  )
}
