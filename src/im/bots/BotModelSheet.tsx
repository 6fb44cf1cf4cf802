import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import {
  type BotRuntime,
  type BotSubscription,
  readBotRuntime,
  readBotSubscription,
} from '../data/live/BotRuntimes.ts'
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
  onClose: () => void
  onToast: (text: string) => void
}

/** Which model a bot's coding agent works with, how hard it thinks, and what is left of its plan. */
export function BotModelSheet({ runtime, onClose, onToast }: Props) {
  const tr = useTr()
  const { messaging } = useIm()
  const { botId, engine, hostName } = runtime
  const isOnline = isBotOnline(runtime)
  const [isSwitching, setIsSwitching] = useState(false)
  const [error, setError] = useState('')
  const chosen = useRef<HTMLButtonElement>(null)
  useEffect(() => void chosen.current?.scrollIntoView({ block: 'nearest' }), [])

  const change = async (
    operation: { op: 'setModel'; model: string } | { op: 'setEffort'; effort: string },
  ) => {
    if (isSwitching) return
    setIsSwitching(true)
    setError('')
    const reply = await controlBot(messaging.signIn, botId, operation)
    if (reply?.ok) {
      // Its choice shows once the relay tells of it.
      await messaging.botRuntimes.refreshBotRuntimes()
      onToast(tr(operation.op === 'setModel' ? '已切换模型（保留上下文）' : '已切换思考强度'))
    } else if (reply) setError(reply.error || tr('切换失败，请确认宿主机在线'))
    setIsSwitching(false)
  }
  const isStill = isSwitching || !isOnline
  const effort = (level: string, label: string) => (
    <button
      key={level}
      type="button"
      aria-pressed={runtime.effort === level}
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
        <span>{runtime.effort || tr('默认')}</span>
      </h3>
      <div className={styles.efforts}>
        {effort('', tr('默认'))}
        {effortChoices(runtime, runtime.model).map((level) => effort(level, level))}
      </div>
      <h3 className={styles.head}>
        {tr('选择模型')}
        <span>{tr('随时可切，保留上下文')}</span>
      </h3>
      <div>
        {modelChoices(runtime, runtime.model, tr).map(({ description, id, isDefault, label }) => {
          const isChosen = id === runtime.model
          const shown = plainModelLabel(label)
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
  const [fresh, setFresh] = useState<BotSubscription>()
  const [isRefreshing, setIsRefreshing] = useState(false)
  const isOnline = isBotOnline(runtime)
  const subscription = fresh ?? runtime.subscription
  const refresh = async () => {
    if (isRefreshing || !isOnline) return
    setIsRefreshing(true)
    const reply = await controlBot(messaging.signIn, runtime.botId, { op: 'refreshUsage' })
    const { result, runtime: told } = reply?.ok ?? {}
    const found =
      readBotRuntime(told)?.subscription ??
      readBotSubscription(isRecord(result) ? result.subscription : undefined)
    if (found) setFresh(found)
    if (reply?.ok) void messaging.botRuntimes.refreshBotRuntimes()
    else if (reply) onError(reply.error || tr('刷新订阅额度失败'))
    setIsRefreshing(false)
  }
  if (!subscription && !isOnline) return null
  const isSubscribed = subscription?.status === 'subscribed'
  const unknown = isRefreshing ? '正在检测订阅与额度…' : '点击右侧刷新检测订阅与额度'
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
        const left = Math.min(100, Math.max(0, Math.round(remainingPercent)))
        return (
          <div
            key={label}
            className={styles.quota}
            data-tone={left <= 10 ? 'danger' : left <= 25 ? 'warning' : undefined}
          >
            <span>{label}</span>
            <b>
              {tr('余')} {left}%
            </b>
            <progress max={100} value={left} aria-label={label} />
            <small>{quotaResetText(resetsAt, systemClock.now(), tr)}</small>
          </div>
        )
      })}
    </div>
  )
}
