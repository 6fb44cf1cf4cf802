/*
 * Picks the one thing that the cover has to say and draws it under the app's picture and name. The
 * cases in `content` are tried in a fixed order: open information, failure, permission check,
 * question for permissions, loading. Whichever wins, the same close button is placed below it, so
 * the run can be closed from each state. Choices go back through `run.accept`, `run.close` and
 * `retry`, and the next `view` decides what is drawn then.
 */
import type { ReactNode } from 'react'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useMiniAppText } from '../miniAppText.ts'
import { AppInfo } from './AppInfo.tsx'
import type { appFacts } from './appFacts.ts'
import type { MiniAppRun, RunView } from './MiniAppRun.ts'
import { PermissionList } from './PermissionList.tsx'
import styles from './RunCover.module.css'
import { canRetry, failureTitle } from './runFailure.ts'

interface Props {
  run: MiniAppRun
  view: RunView
  facts: ReturnType<typeof appFacts>
  /** Closes the app's information, which shows while this is given. */
  closeInfo: (() => void) | undefined
  retry: () => void
}

/** Lies over the stage and says why the app isn't to be seen. */
export function RunCover({ run, view, facts, closeInfo, retry }: Props) {
  const tr = useMiniAppText()
  const { phase, launch, failure, isChecking } = view
  const closeButton = (
    <Button kind="text" wide onClick={run.close}>
      {tr('关闭')}
    </Button>
  )
  const panel = (content: ReactNode) => (
    <div className={styles.panel}>
      {content}
      {closeButton}
    </div>
  )
  const waiting = (text: string) => (
    <div className={styles.waiting}>
      <p role="status">
        <Spinner /> {tr(text)}
      </p>
      {closeButton}
    </div>
  )
  const content = () => {
    // Comes first so that the information can be read in any phase, even after a failure; closing
    // it brings back whatever case applies below.
    if (closeInfo) return panel(<AppInfo run={run} view={view} facts={facts} back={closeInfo} />)
    if (failure)
      return panel(
        <div role="alert">
          <h2 className={styles.title}>{tr(failureTitle(failure))}</h2>
          {failure.text !== failureTitle(failure) && <p className={styles.text}>{tr(failure.text)}</p>}
          {canRetry(failure) && (
            <Button kind="primary" size="tall" wide onClick={retry}>
              {tr('重试')}
            </Button>
          )}
        </div>,
      )
    // Stands before the question, so a launch in phase 'asking' can't be accepted while the check
    // is still going on.
    if (isChecking) return waiting('正在确认小程序运行权限…')
    if (phase === 'asking' && launch)
      return panel(
        <div ref={ignoreEarlyTaps}>
          <div role="alert">
            <h2 className={styles.title}>
              {tr(launch.permissions.includes('network') ? '允许使用以下功能？' : '允许保存应用数据？')}
            </h2>
            <PermissionList {...launch} />
          </div>
          <Button kind="primary" size="tall" wide onClick={run.accept}>
            {tr('允许并打开')}
          </Button>
        </div>,
      )
    // What is left counts as loading, also an 'asking' phase that has no launch to list
    // permissions from.
    return waiting('正在加载…')
  }
  return (
    <div className={styles.cover}>
      <div className={styles.app}>
        <Avatar name={facts.name} picture={facts.iconUrl} size={72} squared />
        <span>{facts.name}</span>
      </div>
      {content()}
    </div>
  )
}
