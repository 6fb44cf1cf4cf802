import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import type { AssistantWork } from './AssistantWork.ts'
import { EndAction } from './EndAction.tsx'
import { FollowingLogView } from './FollowingLogView.tsx'
import { WorkItem } from './WorkItem.tsx'
import styles from './work.module.css'
import type { Fact } from './workTexts.ts'

const logMs = 2000

interface Props {
  work: AssistantWork
  /** The name under which the computer stops it and tells its log. */
  serviceId: string
  icon: IconName
  name: string
  /** How it stands. */
  state: string
  facts: readonly Fact[]
  /** Where it runs, above its log. */
  where?: string
  isAlive: boolean
  isOpen: boolean
  onToggle: () => void
}

/** A program that goes on without the assistant: what it puts out, and the way to end it. */
export function ProgramCard(props: Props) {
  const { work, serviceId, icon, name, state, facts, isAlive, isOpen, onToggle } = props
  const tr = useTr()
  const [isStopping, setIsStopping] = useState(false)
  /** Why it may still run; empty when nobody knows. */
  const [why, setWhy] = useState<string>()
  const stop = async () => {
    setWhy(undefined)
    setIsStopping(true)
    setWhy(await work.stopService(serviceId).catch(() => ''))
    setIsStopping(false)
  }
  return (
    <WorkItem
      sign={<Icon name={icon} size={16} full />}
      name={name}
      line={state}
      hint={tr(isOpen ? '收起输出' : '查看输出')}
      isOpen={isOpen}
      onToggle={onToggle}
      facts={facts}
      warning={why === '' && isAlive ? tr('停止未确认，请刷新后重试') : why}
      action={
        isAlive && (
          <EndAction work={work}>
            <Button size="small" aria-description={name} busy={isStopping} onClick={() => void stop()}>
              {tr('停止')}
            </Button>
          </EndAction>
        )
      }
    >
      {isOpen && <ProgramLog work={work} serviceId={serviceId} where={props.where} />}
    </WorkItem>
  )
}

function ProgramLog({ work, serviceId, where }: Pick<Props, 'work' | 'serviceId' | 'where'>) {
  const tr = useTr()
  const [log, setLog] = useState('')
  useVisiblePolling(async () => {
    const text = await work.readLog(serviceId)
    if (text) setLog(text.trim())
  }, logMs)
  return (
    <>
      {where && <p className={styles.where}>{where}</p>}
      <FollowingLogView text={log} empty={tr('还没有输出')} />
    </>
  )
}
