/*
 * Tells a group's kind and, for a temporary one, the time it has left and the day it dissolves.
 * GroupTypeRows picks the rows from the info; TimeLeft counts down and lets the owner replace the
 * remaining time with a number of days. Enter or leaving the field hands the typed text to the
 * group, while Escape closes the editor without a change.
 */
import { useRef, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useOrgDirectory } from '#people/contacts/useContacts.ts'
import {
  dissolveCountdown,
  groupKind,
  groupOrgName,
  maxGroupDissolveDays,
  minGroupDissolveDays,
} from '#shared/im/groups.ts'
import { counted } from '#shared/text/translate.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { isFieldLeft } from '#ui/isFieldLeft.ts'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useNow } from '#ui/useNow.ts'
import type { ImGroupInfo } from '../../data/groups/groupRecord.ts'
import { useIm } from '../../Im.ts'
import styles from './group.module.css'
import { useGroup } from './useGroup.ts'

/**
 * The countdown shows nothing finer than minutes, so its clock needs no shorter step.
 */
const minuteMs = 60_000
const kinds = { temp: '临时群', org: '企业群', personal: '个人群' }

/** What kind of group it is, and how long a temporary one still lasts. */
export function GroupTypeRows({ info }: { info: ImGroupInfo }) {
  const tr = useTr()
  const locale = useLocale()
  const { orgs } = useOrgDirectory(useIm().ctl)
  const kind = groupKind(info)
  // False for the other kinds. An organization without a known name falls back to the general
  // label as well.
  const orgName = kind === 'org' && groupOrgName(info.orgId, orgs)
  const date = new Date(info.dissolveAt)
  return (
    <>
      <Row title={tr('群类型')} value={orgName || tr(kinds[kind])} short />
      {kind === 'temp' && (
        <>
          <TimeLeft dissolveAt={info.dissolveAt} />
          <Row
            title={tr('解散日期')}
            value={date.toLocaleDateString(locale === 'en' ? 'en-US' : 'zh-CN', {
              month: 'long',
              day: 'numeric',
            })}
          />
        </>
      )}
    </>
  )
}

function TimeLeft({ dissolveAt }: { dissolveAt: number }) {
  const tr = useTr()
  const { group, isOwner } = useGroup()
  const [days, setDays] = useState<string>()
  // A ref, so that it holds before the next render: when Enter closes the editor, a blur that
  // still sees the old days must not commit them a second time.
  const isDone = useRef(false)
  const firstDays = useRef('')
  const left = dissolveCountdown(dissolveAt, useNow(minuteMs))
  const close = () => {
    isDone.current = true
    setDays(undefined)
  }
  // The editor closes before the request starts and doesn't wait for its result. The text goes
  // over as typed; no range is checked here, and the limits appear only in the placeholder.
  const commit = () => {
    if (days === undefined || isDone.current) return
    close()
    void group.commitDissolveDays(days)
  }
  if (days === undefined) {
    const begin = () => {
      isDone.current = false
      // With 0 days and 5 hours left the field starts at "1", because zero days would be no
      // sensible start. Beginning also clears isDone, without which a second edit could not be
      // committed.
      firstDays.current = String(Math.max(1, left.days))
      setDays(firstDays.current)
    }
    const parts = `${counted(left.days, tr('天'))} ${left.hours} ${tr('小时')} ${left.minutes} ${tr('分')}`
    const look = { title: tr('剩余时间'), value: left.ended ? tr('即将解散') : parts }
    return isOwner ? <Row {...look} onClick={begin} /> : <Row {...look} />
  }
  return (
    <div className={styles.editor}>
      <TextField
        label={tr('剩余时间')}
        inputMode="numeric"
        autoFocus
        placeholder={`${minGroupDissolveDays}-${maxGroupDissolveDays}`}
        after={tr('天')}
        value={days}
        onChange={setDays}
        // The hours that are left would be lost to whoever only had a look.
        onBlur={(event) => {
          if (!isFieldLeft(event)) return
          // Opened with 3 days and 4 hours left, the field says "3". Leaving it untouched keeps
          // the 4 hours, whereas pressing Enter commits the 3 days even when nothing was changed.
          if (days === firstDays.current) close()
          else commit()
        }}
        onKeyDown={(event) => {
          if (isComposingKey(event.nativeEvent)) return
          if (event.key === 'Enter') commit()
          if (event.key !== 'Escape') return
          event.preventDefault()
          close()
        }}
      />
    </div>
  )
}
