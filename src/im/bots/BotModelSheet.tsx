/*
 * Switches the model and the thinking effort of a bot through the relay and shows the remaining
 * quota of its subscription. The runtime prop holds what the relay told last; a successful change
 * is laid over it by useChosen and gives way as soon as the relay tells something different. After
 * a success the runtimes are refreshed in the background, which brings that newer value. The
 * subscription card follows the same path and reports its failures through the sheet's single
 * error notice.
 */
import { useEffect, useRef, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { askTwice } from '../data/askTwice.ts'
import { type BotRuntime, type BotSubscription, readBotSubscription } from '../data/live/BotRuntimes.ts'
import { useIm } from '../Im.ts'
import { controlBot } from './botControl.ts'
import styles from './bots.module.css'
import {
  botEngineLabel,
  botStateText,
  effortChoices,
  isBotOnline,
  modelChoices,
  plainModelLabel,
  quotaResetText,
} from './botTexts.ts'
import { StateDot } from './StateDot.tsx'

interface Props {
  runtime: BotRuntime
  /** Another model or effort was chosen. */
  onUpdated?: () => unknown
  onClose: Close
}

/** A value that was chosen here, until the relay tells another one than before. */
function useChosen<Value>(told: Value) {
  // Remembers the told value that was current when the choice was made. Told "a" and chosen "b",
  // it shows "b" while the relay still tells "a"; once the relay tells "b" or "c", that value
  // takes over.
  const [choice, setChoice] = useState<{ instead: Value; value: Value }>()
  // Compared by content, since a subscription is an object and a refresh may bring an equal one
  // with another identity.
  const isOutdated = choice !== undefined && !sameJson(choice.instead, told)
  // Setting state while rendering makes React render again at once. With the choice gone
  // isOutdated is false, so this doesn't loop.
  if (isOutdated) setChoice(undefined)
  const shown = choice && !isOutdated ? choice.value : told
  return [shown, (value: Value) => setChoice({ instead: told, value })] as const
}

/** Which model a bot's coding agent works with, how hard it thinks, and what is left of its plan. */
export function BotModelSheet({ runtime, onUpdated, onClose }: Props) {
  const tr = useTr()
  const { messaging } = useIm()
  const { botId, engine, hostName } = runtime
  const isOnline = isBotOnline(runtime)
  // The effort choices below are worked out from this value, so they follow a switch before the
  // relay's next word.
  const [model, setModel] = useChosen(runtime.model)
  const [effort, setEffort] = useChosen(runtime.effort)
  const [isSwitching, setIsSwitching] = useState(false)
  const [error, setError] = useState('')
  const chosen = useRef<HTMLButtonElement>(null)
  // Runs once, after the chosen model's button has filled the ref. Later switches don't move the
  // list under the user's pointer.
  useEffect(() => void chosen.current?.scrollIntoView({ block: 'nearest' }), [])

  // The new value is shown only after the relay agreed; until then the old one stays marked. An
  // empty model or effort stands for the default and is sent like any other value.
  const change = async (
    operation: { op: 'setModel'; model: string } | { op: 'setEffort'; effort: string },
  ) => {
    if (isSwitching) return
    setIsSwitching(true)
    setError('')
    const reply = await askTwice(messaging.signIn, '/app/im/bot/control', { botId, ...operation })
    // Taken back before the answer is looked at, as both early returns below would otherwise leave
    // the buttons disabled.
    setIsSwitching(false)
    if (!reply) return
    if (!reply.ok) return setError(reply.error || tr('切换失败，请确认宿主机在线'))
    if (operation.op === 'setModel') setModel(operation.model)
    else setEffort(operation.effort)
    // Not awaited: the toast needn't wait for the refresh, and the chosen value bridges the time
    // until it arrives.
    void messaging.botRuntimes.refreshBotRuntimes()
    onUpdated?.()
    showToast(tr(operation.op === 'setModel' ? '已切换模型（保留上下文）' : '已切换思考强度'))
  }
  const isStill = isSwitching || !isOnline
  const pill = (level: string, label: string) => (
    <button
      key={level}
      type="button"
      aria-pressed={effort === level}
      className={styles.effort}
      disabled={isStill}
      onClick={() => void change({ op: 'setEffort', effort: level })}
    >
      {label}
    </button>
  )
  return (
    <Sheet title={`${runtime.botName} · ${botEngineLabel(engine)}`} close={onClose} tall>
      <p className={styles.state}>
        <StateDot runtime={runtime} />
        {[hostName, botStateText(runtime, tr)].filter(Boolean).join(' · ')}
      </p>
      {error && <Notice tone="danger">{error}</Notice>}
      <SubscriptionCard runtime={runtime} onError={setError} />
      <h3 className={styles.head}>
        {tr('思考强度')}
        <span>{effort || tr('默认')}</span>
      </h3>
      <div className={styles.efforts}>
        {pill('', tr('默认'))}
        {effortChoices(runtime, model).map((level) => pill(level, level))}
      </div>
      <h3 className={styles.head}>
        {tr('选择模型')}
        <span>{tr('随时可切，保留上下文')}</span>
      </h3>
      <div>
        {modelChoices(runtime, model, tr).map(({ description, id, isDefault, label }) => {
          const isChosen = id === model
          const shown = plainModelLabel(label)
          // A description wins, even an empty one, which then shows nothing. Next comes the hint
          // for the default entry with its empty id, and last the id itself, unless it equals the
          // shown label: "m-1" labelled "M One" gets the note "m-1", labelled "m-1" it gets none.
          const note =
            description ?? (id === '' ? tr('使用宿主机当前默认模型') : id === shown ? undefined : id)
          return (
            <button
              key={id}
              ref={isChosen ? chosen : undefined}
              type="button"
              aria-pressed={isChosen}
              className={styles.model}
              disabled={isStill}
              onClick={() => void change({ op: 'setModel', model: id })}
            >
              <span className={styles.modelName}>
                {shown}
                {isDefault && id && <Tag>{tr('默认')}</Tag>}
                {note && <small>{note}</small>}
              </span>
              {isChosen && <Icon name="check" size={18} />}
            </button>
          )
        })}
      </div>
    </Sheet>
  )
}

function SubscriptionCard({ runtime, onError }: { runtime: BotRuntime; onError: (text: string) => void }) {
  const tr = useTr()
  const { messaging } = useIm()
  const [subscription, setSubscription] = useChosen(runtime.subscription)
  const [isRefreshing, setIsRefreshing] = useState(false)
  const isOnline = isBotOnline(runtime)
  const refresh = async () => {
    if (isRefreshing || !isOnline) return
    setIsRefreshing(true)
    // Clears the notice of the whole sheet, including one left by a failed switch.
    onError('')
    const reply = await controlBot(messaging.signIn, runtime.botId, { op: 'refreshUsage' })
    const { result, runtime: told } = reply?.ok ?? {}
    // The answer may carry the subscription under runtime or under result; the first readable one
    // counts. If neither is readable, the card keeps what it shows.
    const found =
      readBotSubscription(isRecord(told) && told.subscription) ??
      readBotSubscription(isRecord(result) && result.subscription)
    if (found) setSubscription(found)
    if (reply?.ok) void messaging.botRuntimes.refreshBotRuntimes()
    else if (reply) onError(reply.error || tr('刷新订阅额度失败'))
    setIsRefreshing(false)
  }
  // Offline there is no refresh button, so without a known subscription the card would have
  // nothing to offer. A known one stays visible offline.
  if (!subscription && !isOnline) return null
  const isSubscribed = subscription?.status === 'subscribed'
  const unknown = isRefreshing ? '正在检测订阅与额度…' : '点击右侧刷新检测订阅与额度'
  // For a subscription with another status than "subscribed"; the relay's own note goes before the
  // general text.
  const other = subscription?.note || tr('非官方订阅账号（API / 中转配置），无法获取官方额度')
  return (
    <section className={styles.plan} data-muted={!isSubscribed || undefined}>
      <div className={styles.planHead}>
        {isSubscribed ? (
          <b>
            {subscription.planLabel ?? tr('官方订阅')} <Tag>{tr('订阅额度')}</Tag>
          </b>
        ) : (
          <span>{subscription ? other : tr(unknown)}</span>
        )}
        {isOnline && (
          <IconButton
            icon="refresh"
            label={tr('刷新订阅额度')}
            aria-busy={isRefreshing}
            onClick={() => void refresh()}
          />
        )}
      </div>
      {isSubscribed && subscription.windows.length === 0 && subscription.note && <p>{subscription.note}</p>}
      {isSubscribed && <Quotas windows={subscription.windows} />}
    </section>
  )
}

function Quotas({ windows }: Pick<BotSubscription, 'windows'>) {
  const tr = useTr()
  if (!windows.length) return null
  return (
    <div className={styles.quotas} data-single={windows.length === 1 || undefined}>
      {windows.map(({ label, remainingPercent, resetsAt }) => {
        // Rounded before the tone is picked, so colour and number agree: 10.4 becomes 10 and is
        // danger, 25.5 becomes 26 and has no tone. The bounds turn 104 into 100 and -3 into 0.
        const left = Math.min(100, Math.max(0, Math.round(remainingPercent)))
        return (
          <div
            key={label}
            className={styles.quota}
            data-tone={left <= 10 ? 'danger' : left <= 25 ? 'warning' : undefined}
          >
            <span>{label}</span>
            <b>{fillPlaceholders(tr('余 {n}%'), { n: left })}</b>
            <progress max={100} value={left} aria-label={label} />
            <small>{quotaResetText(resetsAt, systemClock.now(), tr)}</small>
          </div>
        )
      })}
    </div>
  )
}
