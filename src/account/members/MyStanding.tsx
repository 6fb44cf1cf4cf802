/*
 * Tells a member account whose it is and what it has spent this month. An effect asks the relay on
 * opening and again through `onReturn`, and each good answer goes through `readStanding` into
 * state before it is drawn. Until then the owner is taken from the account's own name and the
 * usage line is left out.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText, isNumberBetween, isRecord } from '#shared/records.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { onReturn } from '../credits/onReturn.ts'
import { Aside } from '../credits/PageWords.tsx'
import { useWholeCredits } from '../credits/wholeCredits.ts'
import { splitSubAccountName } from './memberNames.ts'
import { subAccountQuotaState } from './memberRecords.ts'
import styles from './SubAccountsPage.module.css'

interface Standing {
  parentUsername?: string
  quotaMonthly: number
  monthUsed: number
}

/**
 * Without a record there is no standing, and the usage line disappears; a record with odd fields
 * still counts, field by field.
 */
function readStanding(value: unknown): Standing | undefined {
  if (!isRecord(value)) return
  // Anything but a number in range becomes 0. For the quota that reads as unlimited: a text such
  // as "500" shows the month's use without a cap.
  const credits = (amount: unknown) => (isNumberBetween(amount, 0, Number.MAX_SAFE_INTEGER) ? amount : 0)
  return {
    parentUsername: filledText(value.parentUsername),
    quotaMonthly: credits(value.quotaMonthly),
    monthUsed: credits(value.monthUsed),
  }
}

/** For a member account: whose it is, and how much of its month is spent. */
export function MyStanding({ ctl, account }: { ctl: MultiNodeController; account: string }) {
  const tr = useTr()
  const [standing, setStanding] = useState<Standing>()
  useEffect(() => {
    const { ask } = signedInTo(ctl)
    // Cleared on cleanup, so an answer that comes after unmounting or a change of `ctl` is not
    // written to state.
    let isOpen = true
    const read = async () => {
      const reply = await ask('GET', '/account/me')
      // A failed read changes nothing, and the figures from the last good one stay on screen.
      if (reply?.ok && isOpen) setStanding(readStanding(reply.ok.subInfo))
    }
    void read()
    const stop = onReturn(() => void read())
    return () => {
      isOpen = false
      stop()
    }
  }, [ctl])

  const whole = useWholeCredits()
  // The cap counts as reached at equality: 500 spent of 500 already adds the notice, 499 does not.
  const usage = ({ quotaMonthly, monthUsed }: Standing) =>
    quotaMonthly > 0 ? (
      <p>
        {tr('本月额度')} <b>{`${whole(monthUsed)} / ${whole(quotaMonthly)}`}</b> {tr('积分')}
        {subAccountQuotaState({ quotaMonthly, monthUsed }) === 'over' && ` · ${tr('已达上限')}`}
      </p>
    ) : (
      <p>
        {tr('本月已用')} <b>{whole(monthUsed)}</b> {tr('积分')} · {tr('不限额')}
      </p>
    )
  return (
    <>
      <Section>
        <Card>
          <div className={styles.standing}>
            <p>
              {tr('你是')} <b>{standing?.parentUsername ?? splitSubAccountName(account).owner}</b>{' '}
              {tr('的子账号,消费共用主账号积分。')}
            </p>
            {standing && usage(standing)}
          </div>
        </Card>
      </Section>
      <Aside>{tr('子账号的创建、限额与停用由主账号在它的「企业子账号」里管理。')}</Aside>
    </>
  )
}
