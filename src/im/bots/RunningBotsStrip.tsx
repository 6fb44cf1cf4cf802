/*
 * Shows the bots that matter to the open conversation and the controls for them. A private chat
 * with a bot gets its full line in place; a group gets a one-line summary that opens a sheet with
 * a line for each bot. The entries are worked out anew from the live runtimes on each render, and
 * the jobs and model sheets find their bot in the unfiltered list. One Actions object goes down to
 * the buttons, so they share the same stopping state.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { prefersReducedMotion } from '#ui/motion.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import type { BotRuntime } from '../data/live/BotRuntimes.ts'
import { useIm } from '../Im.ts'
import { BotJobsSheet } from './BotJobsSheet.tsx'
import { BotModelSheet } from './BotModelSheet.tsx'
import { botConversationStatus } from './botConversationStatus.ts'
import styles from './bots.module.css'
import {
  backgroundTasks,
  botActivityText,
  botEngineLabel,
  botModelLabel,
  botStateText,
  botWorkText,
  elapsedText,
  isBotOnline,
  isBotWorking,
} from './botTexts.ts'
import { StateDot } from './StateDot.tsx'
import { useStopBots } from './useStopBots.ts'

/**
 * How long one bot's activity stays in the summary before the next takes its place.
 */
const turnMs = 4000

interface Props {
  conv: string
  /** The other side of a private chat; empty in groups. */
  peer: string
  /** Opens what the group lets a bot do. */
  onOpenBotCard?: (botId: string, name: string) => void
}

/** What the user's bots do for this conversation. */
export function RunningBotsStrip(props: Props) {
  const { conv, peer } = props
  const { messaging } = useIm()
  const { runtimes } = useStore(messaging.botRuntimes)
  // In a private chat the name alone decides, so the bot is listed even when idle. In a group
  // botConversationStatus decides for each runtime, and those for which it gives nothing drop out.
  const entries = peer
    ? runtimes.filter(({ botName }) => normalizeAccount(botName) === normalizeAccount(peer))
    : runtimes.flatMap((runtime) => botConversationStatus(runtime, conv) ?? [])
  // Stands after the hooks, which have to run on each render. With no entries left the whole strip
  // unmounts, together with the sheets it has opened.
  if (!conv || entries.length === 0) return null
  // The key makes another conversation start with a fresh strip: open sheets, the turn and the
  // stopping state don't carry over.
  return <Strip key={`${conv} ${peer}`} {...props} entries={entries} runtimes={runtimes} />
}

type Entries = readonly BotRuntime[]

function Strip({
  conv,
  entries,
  onOpenBotCard,
  peer,
  runtimes,
}: Props & { entries: Entries; runtimes: Entries }) {
  // Keeps the id rather than the runtime, so an open sheet is drawn with the newest data after
  // each update.
  const ofBot = useOver<{ sheet: 'jobs' | 'model'; botId: string }>()
  const list = useOver()
  // Called once here for the whole conversation. A call in each button would give them separate
  // states, and they couldn't block one another.
  const stopping = useStopBots(conv)
  const actions = { onOpenBotCard, onSheet: ofBot.open, stopping }
  return (
    <div className={styles.strip}>
      {peer ? (
        entries.map((entry) => <BotLine key={entry.botId} entry={entry} actions={actions} />)
      ) : (
        <Summary entries={entries} actions={actions} onOpen={() => list.open(true)} />
      )}
      <Opened over={list}>
        {(_, close) => <BotsSheet entries={entries} actions={actions} onClose={close} />}
      </Opened>
      <Opened over={ofBot}>
        {({ botId, sheet }, close) => {
          // Searched in runtimes, not in entries: a bot that has finished its work here keeps its
          // sheet while other entries hold the strip open. If it is gone from runtimes too,
          // nothing is drawn.
          const runtime = runtimes.find((one) => one.botId === botId)
          const OfBot = sheet === 'jobs' ? BotJobsSheet : BotModelSheet
          return runtime && <OfBot runtime={runtime} onClose={close} />
        }}
      </Opened>
    </div>
  )
}

interface Actions {
  onOpenBotCard?: Props['onOpenBotCard']
  onSheet: (opened: { sheet: 'jobs' | 'model'; botId: string }) => void
  stopping: ReturnType<typeof useStopBots>
}

function Summary({ entries, actions, onOpen }: { entries: Entries; actions: Actions; onOpen: () => void }) {
  const tr = useTr()
  // Has to come before the branch for a single bot, since hooks need the same order on each
  // render.
  const turn = useTurn(entries.length)
  const [only] = entries
  if (entries.length === 1 && only) {
    // The count appears as a tag only while the bot works, because the stop button then takes the
    // place of the jobs button, which carries a count of its own.
    const tasks = backgroundTasks(only)
    const isWorking = isBotWorking(only)
    return (
      <div className={styles.line}>
        <button
          type="button"
          className={styles.status}
          aria-label={tr('查看运行中的机器人')}
          onClick={onOpen}
        >
          <StateDot runtime={only} />
          <b>{only.botName}</b>
          <span className={styles.doing}>· {botActivityText(only, tr)}</span>
          {isWorking && tasks > 0 && (
            <Tag>
              {tr('后台')} {tasks}
            </Tag>
          )}
        </button>
        {isWorking ? (
          <StopButton entry={only} actions={actions} />
        ) : (
          <JobsButton entry={only} actions={actions} />
        )}
        <IconButton icon="chevronUp" size={16} label={tr('展开机器人控制面板')} onClick={onOpen} />
      </div>
    )
  }
  // Work goes before waiting, and waiting before background. Of three bots with two at work it
  // says 2 are working; with none at work and one having a queue it gives the plain number 3;
  // otherwise it says 3 run in the background.
  const working = entries.filter(isBotWorking).length
  const isQueued = entries.some(({ queuedCount }) => queuedCount > 0)
  const count = working
    ? fillPlaceholders(tr('{n} 个机器人工作中'), { n: working })
    : isQueued
      ? `${tr('机器人')} ${entries.length}`
      : fillPlaceholders(tr('{n} 个机器人后台运行中'), { n: entries.length })
  // The turn keeps growing, and the remainder maps it to a bot even after the list has shrunk:
  // turn 7 of 3 entries is index 1. The list can't be empty here, as RunningBotsStrip draws
  // nothing then.
  const current = entries[turn % entries.length]!
  // The turn is part of the key of the activity text, so each turn gets a new element. data-turns
  // is missing for the first one, which was not turned to.
  return (
    <button type="button" className={`${styles.line} ${styles.status}`} onClick={onOpen}>
      <span className={styles.dot} data-state={working ? 'working' : 'online'} aria-hidden="true" />
      <b>{count}</b>
      <span key={`${current.botId}#${turn}`} className={styles.doing} data-turns={turn > 0 || undefined}>
        · {current.botName} {botActivityText(current, tr)}
      </span>
      {tr('查看')}
      <Icon name="chevronUp" size={14} />
    </button>
  )
}

/** Grows as long as there are several to show in turn. */
function useTurn(count: number) {
  const [turn, setTurn] = useState(0)
  const isTurning = count > 1 && !prefersReducedMotion()
  useEffect(() => {
    // What every returns is handed to React as the cleanup. Going from 2 to 3 bots leaves
    // isTurning unchanged, so the rhythm isn't restarted.
    if (isTurning) return systemClock.every(turnMs, () => setTurn((before) => before + 1))
  }, [isTurning])
  // The state isn't set back when one bot remains; it is just not told, and goes on from there
  // when others join.
  return count > 1 ? turn : 0
}

/**
 * Serves both the private chat and the sheet for groups. An idle bot's model is part of its second
 * line; for a working one that line tells the work, and BotsSheet adds the model below.
 */
function BotLine({ entry, actions }: { entry: BotRuntime; actions: Actions }) {
  const tr = useTr()
  const { botId, botName, engine, hostName } = entry
  return (
    <div className={styles.bot}>
      <div className={styles.botWords}>
        <p className={styles.state}>
          <StateDot runtime={entry} />
          <span className={styles.doing}>
            {[botEngineLabel(engine), hostName].filter(Boolean).join(' · ')}
          </span>
        </p>
        <p className={styles.doing}>
          {isBotWorking(entry)
            ? botWorkText(entry, tr)
            : `${botStateText(entry, tr)} · ${modelText(entry, tr)}`}
        </p>
      </div>
      <div className={styles.botActions}>
        <JobsButton entry={entry} actions={actions} isWhole />
        {isBotWorking(entry) && <StopButton entry={entry} actions={actions} />}
        {actions.onOpenBotCard && (
          <Button size="small" onClick={() => actions.onOpenBotCard!(botId, botName)}>
            {tr('权限')}
          </Button>
        )}
        <Button
          size="small"
          icon="sparkles"
          disabled={!isBotOnline(entry)}
          onClick={() => actions.onSheet({ sheet: 'model', botId })}
        >
          {tr('模型')}
        </Button>
      </div>
    </div>
  )
}

/**
 * Ends with the effort in brackets, such as "(high)", or without brackets when none is set.
 */
const modelText = ({ effort, model, models }: BotRuntime, tr: ReturnType<typeof useTr>) =>
  `${tr('模型')}: ${botModelLabel(model, models, tr)}${effort ? ` (${effort})` : ''}`

function StopButton({ entry, actions }: { entry: BotRuntime; actions: Actions }) {
  const tr = useTr()
  // One flag for the whole strip: stopping one bot disables the stop buttons of the others until
  // it is done.
  const { isStopping, stop } = actions.stopping
  return (
    <Button size="small" disabled={isStopping} onClick={() => void stop(entry)}>
      {tr('停止')}
    </Button>
  )
}

function JobsButton({ entry, actions, isWhole }: { entry: BotRuntime; actions: Actions; isWhole?: boolean }) {
  const tr = useTr()
  const tasks = backgroundTasks(entry)
  // Running tasks go before the record of jobs. With 2 tasks and 5 jobs the button counts 2; with
  // no tasks it is labelled as a record and counts 5; with neither it isn't drawn.
  const count = tasks || entry.jobs.length
  if (!count) return null
  return (
    <Button size="small" onClick={() => actions.onSheet({ sheet: 'jobs', botId: entry.botId })}>
      {tr(tasks ? (isWhole ? '后台任务' : '后台') : '后台记录')} {count}
    </Button>
  )
}

interface BotsSheetProps {
  entries: Entries
  actions: Actions
  onClose: Close
}

function BotsSheet({ entries, actions, onClose }: BotsSheetProps) {
  const tr = useTr()
  const working = entries.filter(isBotWorking)
  // The one-second clock is needed only for the elapsed times, which are shown just for working
  // bots with a known start.
  const now = useNow(
    1000,
    working.some(({ activity }) => activity?.startedAt),
  )
  // Opening the permissions from here closes this sheet first, so they don't appear beneath it.
  // The handler is replaced only where one was given, because BotLine takes its presence as the
  // sign to draw the button.
  const within: Actions = {
    ...actions,
    ...(actions.onOpenBotCard && {
      onOpenBotCard(botId: string, name: string) {
        onClose()
        actions.onOpenBotCard!(botId, name)
      },
    }),
  }
  // Stopping them together is offered from two working bots on, as a single one has its own
  // button. It gets the working bots alone, leaving out those that just have background tasks or a
  // queue.
  return (
    <Sheet
      title={tr('运行中的机器人')}
      note={entries.length}
      close={onClose}
      actions={
        working.length > 1 && (
          <Button
            kind="danger"
            busy={actions.stopping.isStoppingAll}
            disabled={actions.stopping.isStopping}
            onClick={() => void actions.stopping.stopAll(working)}
          >
            {tr('全部停止')}
          </Button>
        )
      }
    >
      {entries.map((entry) => (
        <section key={entry.botId} className={styles.card}>
          <h3>
            {entry.botName}
            {isBotWorking(entry) && entry.activity?.startedAt ? (
              <small>{elapsedText(entry.activity.startedAt, undefined, now)}</small>
            ) : null}
          </h3>
          <BotLine entry={entry} actions={within} />
          {isBotWorking(entry) && <p className={styles.doing}>{modelText(entry, tr)}</p>}
        </section>
      ))}
    </Sheet>
  )
}
