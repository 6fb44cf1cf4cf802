/*
 * Shows what the signed-in account has earned by inviting, turns it into credits and lists friends
 * and earnings. The figures come from the `Referral` store: `useStore` hands its snapshot to each
 * render, and the page calls `load`, `loadMore` and `redeem`, whose outcomes come back as toasts
 * or as a new snapshot. The page itself keeps only the chosen tab, the opened sheet and whether
 * the last reading failed. Until a first summary is there, amounts read as zero and both the link
 * and the redeem button are disabled.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { SmallFigures, TotalFigure } from '../Figures.tsx'
import { Aside, InPlace, ListEnd } from '../PageWords.tsx'
import { RedeemSheet } from './RedeemSheet.tsx'
import { hasMore, type ReferralTab, referralFor } from './Referral.ts'
import styles from './ReferralPage.module.css'
import { InviteeRow, LedgerRow } from './ReferralRows.tsx'
import {
  formatReferralAmount,
  formatWholeCredits,
  hasRedeemableEarnings,
  referralFx,
  referralRedeemableCredits,
} from './referralAmounts.ts'

const noteShownForMs = 2500

/**
 * An undefined text shows nothing; `load` and `redeem` answer that way when there is nothing to
 * tell.
 */
const tell = (text: string | undefined) => text && showToast(text, noteShownForMs)

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** What the user earns by inviting friends, and its way into credits. */
export function ReferralPage({ ctl, onBack }: Props) {
  const tr = useTr()
  const zh = useLocale() === 'zh'
  const referral = useController(ctl, referralFor)
  const view = useStore(referral)
  const { summary, invited, ledger, isOutdated, isLoadingMore, isRedeeming } = view
  const [tab, setTab] = useState<ReferralTab>('invited')
  const redeeming = useOver()
  // Set after a failed reading, so that a row of failing retries shows one toast and not one each.
  // A reading without trouble clears it, and the next failure is told again.
  const [isTroubled, setIsTroubled] = useState(false)
  const read = async () => {
    const trouble = await referral.load()
    if (!isTroubled) tell(trouble)
    setIsTroubled(trouble !== undefined)
  }
  const begin = useEffectEvent(read)
  // `read` is a new function in each render, so it goes through an effect event: as a dependency
  // it would start a reading after every render. This way a reading starts on mounting and when
  // another sign-in brings another store.
  useEffect(() => void begin(), [referral])
  useRetries(isOutdated, read)

  // Undefined when the relay names no currency or no rate above zero; amounts then stay in yuan.
  const fx = referralFx(summary)
  // With a rate of 7.2 yuan to the dollar, 720 fen read "$1.00" in English and "¥7.20" in Chinese.
  // A missing summary counts as 0.
  const amount = (cents = 0) => formatReferralAmount(cents, { zh, ...(fx && { fx }) })
  // Asks for at least one whole credit, not just for a balance: 1 fen at 50 credits per yuan is
  // half a credit, rounds down to 0 and keeps the button disabled.
  const canRedeem = hasRedeemableEarnings(summary)
  const credits = formatWholeCredits(
    summary ? referralRedeemableCredits(summary.balanceCents, summary.creditsPerYuan) : 0,
  )
  // The sheet stays until the relay has answered and the summary was read again, because `redeem`
  // waits for both. If the account was changed meanwhile the outcome is undefined, and the sheet
  // closes without a toast.
  const redeem = async (close: Close) => {
    const outcome = await referral.redeem()
    close()
    tell(outcome)
  }
  const copy = async (link: string) => tell(tr((await copyToClipboard(link)) ? '已复制邀请链接' : '复制失败'))

  // An index will do as a key because later pages are only appended. Ledger rows get their amount
  // ready-made, since the currency is known here and not in the row.
  const rows =
    tab === 'invited'
      ? // biome-ignore lint/suspicious/noArrayIndexKey: those whose account is gone have no name
        invited.map((invitee, at) => <InviteeRow key={at} invitee={invitee} />)
      : ledger.map((row) => <LedgerRow key={row.id} row={row} amount={amount(row.amountCents)} />)
  // Waits for a summary, so that an empty list isn't taken for "nobody yet" while the first
  // reading is still under way.
  const isMissing = summary !== undefined && rows.length === 0
  // `onNearEnd` needs no guard here: `loadMore` returns at once while a page is being read or when
  // the list is complete.
  return (
    <CardsPage title={tr('推广')} onBack={onBack} onNearEnd={() => void referral.loadMore(tab)}>
      <Section>
        <Card>
          <TotalFigure label={tr('可兑换收益')}>{amount(summary?.balanceCents)}</TotalFigure>
          <SmallFigures
            figures={[
              [tr('累计收益'), amount(summary?.earnedCents)],
              [tr('已兑换'), amount(summary?.redeemedCents)],
              [tr('已邀请'), String(summary?.invitedCount ?? 0)],
            ]}
          />
          <div className={styles.redeem}>
            <Button
              kind="primary"
              size="tall"
              wide
              disabled={!canRedeem || isRedeeming}
              onClick={() => redeeming.open(true)}
            >
              {canRedeem ? `${tr('全部兑换')} ${credits} ${tr('积分')}` : tr('暂无可兑换收益')}
            </Button>
          </div>
        </Card>
      </Section>
      <Section>
        <Card>
          <button
            type="button"
            className={styles.link}
            disabled={!summary}
            onClick={() => summary && void copy(summary.link)}
          >
            <span>
              <small>{tr('我的邀请链接')}</small>
              {summary?.link ?? tr('加载中…')}
            </span>
            <Icon name="copy" size={18} full />
          </button>
          <p className={styles.terms}>
            {tr(
              '朋友通过你的链接注册后，会永久绑定邀请关系。此后每次充值，你都可以兑换相当于该笔充值人民币标价',
            )}{' '}
            <b>{summary ? `${summary.ratePct}%` : '—'}</b>{' '}
            {tr('的算力。邀请关系仅在注册时建立，已有账号无法补绑。')}
          </p>
        </Card>
      </Section>
      <Section>
        <div className={styles.tabs}>
          <Segments<ReferralTab>
            label={tr('推广')}
            value={tab}
            onChange={setTab}
            options={[
              { value: 'invited', label: tr('邀请的人') },
              { value: 'ledger', label: tr('收益明细') },
            ]}
          />
        </div>
        <Card>
          {rows}
          {isMissing && (
            <InPlace>{tr(tab === 'invited' ? '还没有人通过你的链接注册' : '还没有收益记录')}</InPlace>
          )}
        </Card>
        {hasMore(view, tab) && <ListEnd>{tr(isLoadingMore ? '加载中…' : '上滑加载更多')}</ListEnd>}
      </Section>
      <Aside>{tr('收益只能兑换为积分,不支持提现。兑换会一次性把全部余额换成积分。')}</Aside>
      <Opened over={redeeming}>
        {(_, close) => (
          <RedeemSheet
            amount={amount(summary?.balanceCents)}
            credits={credits}
            isRedeeming={isRedeeming}
            onConfirm={() => void redeem(close)}
            close={close}
          />
        )}
      </Opened>
    </CardsPage>
  )
}
