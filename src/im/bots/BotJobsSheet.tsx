/*
 * Lists a bot's background jobs and lets the user stop one or read its log. The jobs come in with
 * `runtime`; stopping and reading go through `controlBot`, and a refresh asks `messaging` for the
 * runtimes again instead of changing the list here. Only the log on show is state of the sheet.
 * Logs may arrive out of order, so `read` and `closeLog` share a counter that tells which answer
 * is still wanted.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNow } from '#ui/useNow.ts'
import type { BotJob, BotRuntime } from '../data/live/BotRuntimes.ts'
import { useIm } from '../Im.ts'
import { controlBot } from './botControl.ts'
import styles from './bots.module.css'
import { elapsedText, jobStatusText, runningJobs } from './botTexts.ts'

interface Props {
  runtime: BotRuntime
  onClose: Close
}

/** What a bot has running in the background. */
export function BotJobsSheet({ runtime, onClose }: Props) {
  const tr = useTr()
  const { messaging } = useIm()
  const { backgroundCount, backgroundLabel, botId, botName, jobs } = runtime
  const running = runningJobs(runtime)
  // Ticks each second for the elapsed times, but only while a job runs.
  const now = useNow(1000, running > 0)
  const [log, setLog] = useState<{ job: BotJob; text: string }>()
  // A ref, because counting up must not redraw, and a `read` that is still waiting must see the
  // current number and not the one from its own render.
  const newestLog = useRef(0)
  const box = useRef<HTMLElement>(null)
  // It stands under all jobs.
  useEffect(() => {
    // Runs for each new `log` object, so it scrolls once for the waiting text and again when the
    // longer log has arrived.
    if (log) box.current?.scrollIntoView({ block: 'nearest' })
  }, [log])
  const refresh = () => void messaging.botRuntimes.refreshBotRuntimes()

  const stop = async ({ id }: BotJob) => {
    // Without a reply no toast is shown, but the list is refreshed all the same, since the job's
    // state may have changed.
    const reply = await controlBot(messaging.signIn, botId, { op: 'killJob', jobId: id })
    if (reply) showToast(reply.ok ? tr('已停止后台任务') : reply.error || tr('停止失败'))
    refresh()
  }
  const read = async (job: BotJob) => {
    // Taken before the request starts. If log A is asked for as turn 1 and log B as turn 2, a late
    // answer for A finds 2 in the counter and is dropped, so it can't replace B.
    const turn = ++newestLog.current
    setLog({ job, text: tr('读取日志中…') })
    const reply = await controlBot(messaging.signIn, botId, { op: 'jobLogs', jobId: job.id })
    if (turn !== newestLog.current || !reply) return
    const result = reply.ok?.result
    // A successful reply without usable text shows the note for empty output. A failed one shows
    // its own error, or a general message if that is empty.
    const text = reply.ok
      ? (isRecord(result) && filledText(result.text)) || tr('（暂无输出）')
      : reply.error || tr('读取日志失败')
    setLog({ job, text })
  }
  const closeLog = () => {
    // Makes a read that is still under way outdated; otherwise its answer would open the log again
    // after it was closed.
    newestLog.current++
    setLog(undefined)
  }
  // The line about subtasks appears when the bot counts more work than the listed jobs explain:
  // with a `backgroundCount` of 3 and 2 running jobs it shows, with 2 and 2 it doesn't. The log
  // stays readable after its job has left the list, but then loses its refresh button.
  return (
    <Sheet
      title={`${botName} · ${tr('后台任务')}`}
      close={onClose}
      actions={<Button onClick={refresh}>{tr('刷新')}</Button>}
    >
      {backgroundCount > running && (
        <p className={styles.state}>
          <span className={styles.dot} data-state="working" aria-hidden="true" />
          {backgroundLabel || tr('异步子任务运行中')}
        </p>
      )}
      {jobs.length === 0 && <p className={styles.none}>{tr('暂无后台托管进程')}</p>}
      {jobs.map((job) => (
        <div key={job.id} className={styles.job}>
          <div className={styles.jobWords}>
            <b>{job.name}</b>
            {job.command && job.command !== job.name && <code>{job.command}</code>}
            <small>
              {[job.id, jobStatusText(job, tr), elapsedText(job.startedAt, job.endedAt, now)].join(' · ')}
            </small>
          </div>
          <Button size="small" aria-description={job.name} onClick={() => void read(job)}>
            {tr('日志')}
          </Button>
          {job.status === 'running' && (
            <Button size="small" kind="danger" aria-description={job.name} onClick={() => void stop(job)}>
              {tr('停止')}
            </Button>
          )}
        </div>
      ))}
      {log && (
        <section ref={box} className={styles.log} aria-label={tr('日志')}>
          <header>
            <b className={styles.logName}>
              {log.job.name} ({log.job.id})
            </b>
            {jobs.some(({ id }) => id === log.job.id) && (
              <Button size="small" onClick={() => void read(log.job)}>
                {tr('刷新')}
              </Button>
            )}
            <Button size="small" onClick={closeLog}>
              {tr('收起')}
            </Button>
          </header>
          <pre>{log.text}</pre>
        </section>
      )}
    </Sheet>
  )
}
