/*
 * Lists the services and monitors that run on the computer, either all of them or just those of
 * the conversation. Both lists read the same AssistantWork, split its entries by owner and draw
 * each as a ProgramCard, which does the stopping and the log reading. In the narrow scope a row
 * above tells how many entries lie elsewhere and leads to the wide one. Which cards are open is
 * kept per list by id.
 */
import { useTr } from '#i18n/locale.ts'
import { formatElapsed } from '#shared/text/elapsed.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import type { AssistantWork } from './AssistantWork.ts'
import { EndAction } from './EndAction.tsx'
import { ProgramCard } from './ProgramCard.tsx'
import { monitorServiceId, splitByOwner } from './readWork.ts'
import { useToggles } from './useToggles.ts'
import { WorkPart } from './WorkPart.tsx'
import styles from './work.module.css'
import { monitorFacts, monitorLine, serviceFacts, serviceStateText } from './workTexts.ts'

interface Props {
  work: AssistantWork
  /** Of the whole computer, instead of one conversation. */
  ofAll: boolean
  onShowAll: () => void
}

/** Programs that the assistant left running. */
export function Services({
  work,
  ofAll,
  onShowAll,
  now,
  onClear,
}: Props & { now: number; onClear: () => void }) {
  const tr = useTr()
  const all = useStore(work, ({ services }) => services)
  // The last services stay in the store when a newer answer can't be read, so old rows and the
  // warning can stand together. The part is drawn even with no rows, because the warning sits
  // inside it.
  const isUnreadable = useStore(work, (view) => view.isUnreadable)
  const toggles = useToggles()
  const { place } = work
  const { mine, others, unowned } = splitByOwner(all, place)
  // Entries without an owner belong to the wide scope only. With 2 of its own, 1 of another
  // conversation and 1 unowned, the narrow list has 2 and the wide one 4.
  const shown = ofAll ? all : mine
  return (
    <>
      {!ofAll && others.length + unowned.length > 0 && (
        <Elsewhere
          title={tr('常驻服务')}
          counts={[`${tr('其他会话')} ${others.length}`, `${tr('待核实全机服务')} ${unowned.length}`]}
          onShowAll={onShowAll}
        />
      )}
      {(shown.length > 0 || isUnreadable) && (
        <WorkPart
          title={`${tr(ofAll ? '全机常驻服务' : '本会话常驻服务')} · ${shown.length}`}
          note={`${tr('运行中')} ${shown.filter(({ alive }) => alive).length}`}
          action={
            shown.some(({ alive }) => !alive) && (
              <EndAction work={work}>
                <Button kind="text" size="small" onClick={onClear}>
                  {tr(ofAll ? '清理全部已结束的' : '清理本会话已结束的')}
                </Button>
              </EndAction>
            )
          }
        >
          <p className={styles.none}>
            {tr(
              '一直挂着的进程（dev server / watcher / 桥接）。它们不占后台任务的执行槽，也不会让电脑睡不着。',
            )}
          </p>
          {isUnreadable && (
            <Notice tone="warning">{tr('常驻服务列表这一刻读不出来 —— 服务可能仍在运行，请稍后再看')}</Notice>
          )}
          <ul className={styles.list}>
            {shown.map((service) => {
              // An ended service stays listed until it is cleared, but without a running time,
              // since now - startedAt would go on growing after its end.
              const { id, label, alive, startedAt, pid, cwd } = service
              return (
                <ProgramCard
                  key={id}
                  work={work}
                  serviceId={id}
                  icon={alive ? 'server' : 'ban'}
                  name={label}
                  state={
                    serviceStateText(service, tr) + (alive ? ` · ${formatElapsed(now - startedAt)}` : '')
                  }
                  facts={serviceFacts(service, place, tr)}
                  where={[pid && `pid ${pid}`, cwd].filter(Boolean).join(' · ')}
                  isAlive={alive}
                  {...toggles.of(id)}
                />
              )
            })}
          </ul>
        </WorkPart>
      )}
    </>
  )
}

interface ElsewhereProps {
  title: string
  /**
   * A false entry is left out of the note. Services passes both counts even at 0, while the
   * monitors pass false for a count of 0.
   */
  counts: readonly (string | false)[]
  onShowAll: () => void
}

/** What doesn't belong to the conversation. */
function Elsewhere({ title, counts, onShowAll }: ElsewhereProps) {
  const tr = useTr()
  return (
    <div className={styles.item}>
      <Row
        title={title}
        note={counts.filter(Boolean).join(' · ')}
        value={tr('查看全部')}
        onClick={onShowAll}
      />
    </div>
  )
}

/** Watchers that wake the assistant when something happens. */
export function MonitorList({ work, ofAll, onShowAll }: Props) {
  const tr = useTr()
  const all = useStore(work, ({ monitors }) => monitors)
  const toggles = useToggles()
  const { place } = work
  const { mine, others, unowned } = splitByOwner(all, place)
  // Unlike services, monitors carry no alive flag here: being listed is enough, so each card is
  // drawn as alive and can be stopped.
  const shown = ofAll ? all : mine
  return (
    <>
      {!ofAll && others.length + unowned.length > 0 && (
        <Elsewhere
          title={tr('监听中')}
          counts={[
            others.length > 0 && `${tr('其他会话')} ${others.length}`,
            unowned.length > 0 && `${tr('归属未记录')} ${unowned.length}`,
          ]}
          onShowAll={onShowAll}
        />
      )}
      {shown.length > 0 && (
        <WorkPart title={`${tr(ofAll ? '全机监听' : '本会话监听')} · ${shown.length}`}>
          <ul className={styles.list}>
            {shown.map((monitor) => {
              // Stopping and reading the log go through the service commands, which need this id
              // instead of the monitor's own. The key and the toggle use it as well.
              const id = monitorServiceId(monitor.id)
              return (
                <ProgramCard
                  key={id}
                  work={work}
                  serviceId={id}
                  icon="eye"
                  name={monitor.why || monitor.source || monitor.id}
                  state={monitorLine(monitor, tr)}
                  facts={monitorFacts(monitor, place, tr)}
                  isAlive
                  {...toggles.of(id)}
                />
              )
            })}
          </ul>
        </WorkPart>
      )}
    </>
  )
}
