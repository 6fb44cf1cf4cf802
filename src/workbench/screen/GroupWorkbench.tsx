/*
 * Puts the screen of one group's workbench together and ties it to the Navigation store. `place`
 * says which group, and perhaps which space and result, to begin with; effects hand these to the
 * stores, and from then on the store's view decides what lies over the stage. An open result or
 * task is drawn in a `DetailPage`, the result on top if both are set. Unmounting, or a change to
 * another workbench, clears what was opened here.
 */
import { useEffect, useRef } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PaneHeader } from '#ui/kit/PaneHeader.tsx'
import { useEscapeAsBack } from '#ui/layers/back.ts'
import { useBackQuestion } from '#ui/layers/leaving.ts'
import { PageTitleContext } from '#ui/panes/PageTitleContext.ts'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import type { RoomPlace } from '#ui/rooms.ts'
import { SelectionToolbar } from '#ui/selection/SelectionToolbar.tsx'
import { useStore } from '#ui/useStore.ts'
import { WorkbenchAssistant } from '../assistant/WorkbenchAssistant.tsx'
import { quoteFromBody } from '../discussion/CommentQuoteArea.tsx'
import { MembersPanel } from '../people/MembersPanel.tsx'
import { peopleOf } from '../people/People.ts'
import { discussionPresenceOf } from '../results/detail/discussionColleagues.ts'
import { ResultDetail } from '../results/detail/ResultDetail.tsx'
import { ResultLayers } from '../results/opening/ResultLayers.tsx'
import { resultsOf } from '../results/Results.ts'
import { SpaceSwitcher } from '../spaces/SpaceSwitcher.tsx'
import { spacesOf } from '../spaces/Spaces.ts'
import { LiveStage } from '../stage/LiveStage.tsx'
import { saversAtWorkOn } from '../stage/liveStageItems.ts'
import { MembersColumn } from '../stage/MembersColumn.tsx'
import { StageStatus } from '../stage/StageStatus.tsx'
import { WorkbenchDock } from '../stage/WorkbenchDock.tsx'
import { TaskDetail } from '../tasks/detail/TaskDetail.tsx'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import { type Workbench, workbenchFor } from '../Workbench.ts'
import { DetailPage } from './DetailPage.tsx'
import { Drawer } from './Drawer.tsx'
import { GroupName } from './GroupName.tsx'
import styles from './GroupWorkbench.module.css'
import { leaveWorkbench } from './leaveWorkbench.ts'
import { hasSomethingOpen, navigationOf } from './Navigation.ts'

interface Props {
  ctl: MultiNodeController
  place: Extract<RoomPlace, { room: 'workbench' }>
  /**
   * Leaves the workbench itself. What is open inside it closes through `navigation.goBack`
   * instead.
   */
  onBack: () => void
}

/** The workbench of a group: who works on what, and over it its tasks, its results and its people. */
export function GroupWorkbench({ ctl, place, onBack }: Props) {
  const tr = useWorkbenchTr()
  const workbench = useController(ctl, (ctl) => workbenchFor(ctl, place.conv))
  const isWide = useWideLayout()
  const screen = useRef<HTMLElement>(null)
  const navigation = navigationOf(workbench)
  const { error, result, task } = useStore(navigation)
  // The list is the first to know of a change.
  const listed = useStore(resultsOf(workbench), ({ results }) => results.find(({ id }) => id === result?.id))
  // The space is entered before the result is asked for. Navigation answers a change of space with
  // `backToLive`, which counts a step, and a result still being read is dropped once the step has
  // changed. The result may then choose another space, if it lies elsewhere. Nothing needs to wait
  // for the promise: a failed read ends up as `error` in the view.
  useEffect(() => {
    if (place.space !== undefined) spacesOf(workbench).enter(place.space)
    if (place.result) void navigation.openResultById(place.result, { findsSpace: true })
  }, [workbench, navigation, place])
  // Kept apart from the effect above because it must not depend on `place`: a new place in the
  // same group would otherwise run this cleanup and clear searches and open files on the way.
  useEffect(() => () => leaveWorkbench(workbench), [workbench])
  // Back closes what is open here first.
  useBackQuestion(useStore(navigation, hasSomethingOpen), () => !navigation.goBack())
  useEscapeAsBack(true)
  // Both can be set at once, as when a task's delivered result lies over it; closing the result
  // then uncovers the task.
  const isDetailOpen = result !== undefined || task !== undefined
  // Together with `presence` this tells the open result's page who is at work on it.
  const focus = useStore(peopleOf(workbench), (view) => view.focus)
  const presence = useStore(discussionPresenceOf(workbench))
  // The stage is inert under a detail page at either width, the header only when narrow. The
  // page's key takes the result's id before the task's, so going from a result back to the task
  // beneath mounts a new page, which takes the focus again. The result comes from the list where
  // that has it, else from navigation, so one that the list doesn't hold can still be shown.
  return (
    <section ref={screen} className={styles.screen} aria-label={tr('工作台')}>
      {isWide && (
        <MembersColumn>
          <PageTitleContext value={undefined}>
            <MembersPanel workbench={workbench} isWide onBack={onBack} />
          </PageTitleContext>
        </MembersColumn>
      )}
      <div className={styles.main}>
        <Header
          workbench={workbench}
          title={place.title}
          isWide={isWide}
          isCovered={isDetailOpen && !isWide}
          onBack={onBack}
        />
        <div className={styles.stage} inert={isDetailOpen}>
          <LiveStage workbench={workbench} />
        </div>
        {isDetailOpen && (
          <DetailPage key={result?.id ?? task} isWide={isWide}>
            {result && (
              <ResultDetail
                workbench={workbench}
                item={listed ?? result}
                liveSavers={saversAtWorkOn(result.id, { focus, presence }).savers}
                onBack={navigation.goBack}
              />
            )}
            {task && !result && <TaskDetail workbench={workbench} id={task} onBack={navigation.goBack} />}
          </DetailPage>
        )}
        <WorkbenchAssistant workbench={workbench} />
        <Drawer workbench={workbench} />
        {!isWide && <MembersPanel workbench={workbench} isWide={false} />}
        {error && (
          <div className={styles.error}>
            <Notice tone="danger">{error}</Notice>
          </div>
        )}
      </div>
      <WorkbenchDock workbench={workbench} />
      <ResultLayers workbench={workbench} />
      <SelectionToolbar thread={screen} onQuote={quoteFromBody} />
    </section>
  )
}

interface HeaderProps {
  workbench: Workbench
  /** Of the group. */
  title: string
  /**
   * When narrow, the header has the buttons for going back and for the members; when wide, the
   * members column beside it is given `onBack`.
   */
  isWide: boolean
  /** A page lies over it. */
  isCovered: boolean
  onBack: () => void
}

function Header({ workbench, title, isWide, isCovered, onBack }: HeaderProps) {
  const tr = useWorkbenchTr()
  const navigation = navigationOf(workbench)
  // Decides between the space switcher and a plain title; the group's name appears in either.
  const isUsable = useStore(spacesOf(workbench), (view) => view.isUsable)
  // One working saver is enough for the dot on the members button, which is drawn only when
  // narrow.
  const isSomebodyBusy = useStore(peopleOf(workbench), ({ focus }) => focus.workingSavers.size > 0)
  const group = <GroupName workbench={workbench} title={title} />
  // The whole content is inert while covered, so its buttons can be neither clicked nor focused
  // behind the page. `StageStatus` sits in the bar when wide and below it when narrow, never in
  // both.
  return (
    <PaneHeader className={styles.header}>
      <div inert={isCovered}>
        <div className={styles.bar}>
          {!isWide && (
            <>
              <IconButton icon="chevronLeft" label={tr('返回')} onClick={onBack} />
              <span className={styles.people}>
                <IconButton icon="users" label={tr('群成员')} onClick={() => navigation.showMembers(true)} />
                {isSomebodyBusy && <span className={styles.dot} />}
              </span>
            </>
          )}
          {isUsable ? (
            <SpaceSwitcher workbench={workbench} group={group} />
          ) : (
            <div className={styles.title}>
              <h1>{tr('工作台')}</h1>
              <p>{group}</p>
            </div>
          )}
          {isWide && <StageStatus workbench={workbench} />}
          <Button kind="primary" size="pill" icon="plus" onClick={navigation.newTask}>
            {tr('记任务')}
          </Button>
        </div>
        {!isWide && <StageStatus workbench={workbench} />}
      </div>
    </PaneHeader>
  )
}
