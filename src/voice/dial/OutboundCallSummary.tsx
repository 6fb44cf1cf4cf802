/*
 * Draws the summary of one or more phone calls from a finished view: the person called, the first
 * sentence, the details, and the terms about name, time and price. OutboundCallSummary chooses
 * which calls to show and hands each one to Call, while Terms gets the whole view, since its terms
 * hold for all the calls together. The direct flag switches the wording from a proposal that waits
 * for the user's confirmation to a call that is placed without asking. Neither part keeps state of
 * its own; everything follows from the props, the locale and the current time.
 */
import type { ReactNode } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { formatCallTime } from '#shared/calls/callTimes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { RevealedText } from '#ui/texts/RevealedText.tsx'
import { useNow } from '#ui/useNow.ts'
import type { OutboundCallSummaryView, SummarisedCall } from './callSummary.ts'
import { formatText } from './dialTexts.ts'
import styles from './OutboundCallSummary.module.css'

const minuteMs = 60_000
/** The length of a call that people can picture. */
const exampleMinutes = 2

interface Props {
  view: OutboundCallSummaryView
  /** Only the call at this place. */
  only?: number
  /** The calls were placed without asking. */
  direct?: boolean
  /** Stands between the calls and the terms that hold for all of them. */
  children?: ReactNode
}

/** Whom the assistant calls, what it says first, what it wants, when, and what that costs. */
export function OutboundCallSummary({ view, only, direct = false, children }: Props) {
  const tr = useTr()
  const { calls, colleague } = view
  // A slice keeps the result a list, so a place past the end shows no call instead of passing
  // undefined to Call. With three calls and only = 1, the second call is shown alone; shown.length
  // is then 1, so it gets the phone icon and no number.
  const shown = only === undefined ? calls : calls.slice(only, only + 1)
  return (
    <div>
      {colleague && (
        <p className={styles.colleague}>
          <Icon name="users" size={16} full />
          {formatText(tr, direct ? 'AI 同事「{name}」打的' : 'AI 同事「{name}」提出的，只有你能确认', {
            name: colleague,
          })}
        </p>
      )}
      {shown.map((call, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same call may come twice
        <Call key={index} call={call} place={shown.length > 1 ? index + 1 : undefined} />
      ))}
      {children}
      <Terms view={view} direct={direct} />
      <p className={styles.note}>
        {tr('电话由 AI 照上面这些现场应答，不会带上你的其他记忆和聊天记录，说法可能和上面不完全一样。')}
      </p>
    </div>
  )
}

/**
 * The place counts from 1 and is undefined when a call is shown alone. For place 1 the data-next
 * expression gives undefined rather than false, because React would write false out as an
 * attribute value and a style that asks for the attribute's presence would match the first call
 * too.
 */
function Call({ call, place }: { call: SummarisedCall; place: number | undefined }) {
  const tr = useTr()
  const { callee, number, opening, rows } = call
  return (
    <section className={styles.call} data-next={(place && place > 1) || undefined}>
      <div className={styles.callee}>
        <span className={styles.tile} data-place={place}>
          {place ?? <Icon name="phone" size={20} full />}
        </span>
        <span className={styles.who}>
          <h3 className={styles.name}>
            <RevealedText text={callee} />
          </h3>
          <p className={styles.number}>{number}</p>
        </span>
      </div>
      <p className={styles.label}>{tr('接通后第一句')}</p>
      <blockquote className={styles.opening}>
        「<RevealedText text={opening} />」
      </blockquote>
      <dl className={styles.rows}>
        {rows.map(({ label, text }) => (
          <div key={label}>
            <dt>{tr(label)}</dt>
            <dd>
              <RevealedText text={text} />
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

function Terms({ view, direct }: { view: OutboundCallSummaryView; direct: boolean }) {
  const tr = useTr()
  const locale = useLocale()
  // The flag is true just for a planned call, the one case in which the rendered text depends on
  // now.
  const now = useNow(minuteMs, view.scheduledAt !== undefined)
  const { calls, principal, scheduledAt, retry, rate } = view
  // Conditions that don't hold leave false or undefined in this list, and filter(Boolean) drops
  // them before the join. The rate is compared with undefined so that a rate of 0 still gets its
  // example. At 5 credits a minute the example reads 10 credits. The translated text names the two
  // minutes itself, so it has to change together with exampleMinutes. The count of calls is that
  // of the whole view, even when a single one is shown above.
  const price = [
    rate !== undefined && formatText(tr, '例如通话 2 分钟约 {n} 积分', { n: rate * exampleMinutes }),
    tr('没接通不收'),
    calls.length > 1 && tr('每通各自计费'),
    retry && tr('重拨每次单独计费'),
    tr('通话里 AI 用的模型费用另算'),
  ]
  return (
    <div className={styles.terms}>
      <dl className={styles.rows}>
        <div>
          <dt>{tr('以谁的名义')}</dt>
          <dd>
            {principal ? <RevealedText text={principal} /> : tr('你（组织里的真名；没有就用账号昵称）')}
          </dd>
        </div>
        <div>
          <dt>{tr('什么时候打')}</dt>
          {scheduledAt === undefined ? (
            <dd>{tr(direct ? '马上拨出' : '点「拨打」后马上拨出')}</dd>
          ) : (
            <dd>
              <b className={styles.when}>{formatCallTime(scheduledAt, now, locale)}</b>{' '}
              <span className={styles.dim}>{tr('北京时间')}</span>
              <small className={styles.small}>
                {tr(
                  '到时间由服务器自动拨出，不再问你；那时电脑或云 Nimbra 没开着也照样打。在那之前可以取消。',
                )}
              </small>
            </dd>
          )}
        </div>
        {retry && (
          <div>
            <dt>{tr('没人接的话')}</dt>
            <dd>
              {formatText(tr, '过 {m} 分钟再打，最多再打 {n} 次', { m: retry.afterMinutes, n: retry.times })}
              <small className={styles.small}>{tr('占线、关机也算没人接')}</small>
            </dd>
          </div>
        )}
        <div>
          <dt>{tr('预计费用')}</dt>
          <dd>
            {rate === undefined
              ? tr('接通后按分钟收线路费，不足一分钟按一分钟算')
              : formatText(tr, '接通后每分钟 {rate} 积分，不足一分钟按一分钟算', { rate })}
            <small className={styles.small}>{price.filter(Boolean).join(' · ')}</small>
            {rate !== undefined && (
              <small className={styles.small}>{tr('按最近一通的价格估算，以拨出时服务器的价格为准')}</small>
            )}
          </dd>
        </div>
      </dl>
    </div>
  )
}
