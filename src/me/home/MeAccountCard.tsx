/*
 * Draws the account card from one controller: `ctl` feeds the hooks for profile, balance and
 * credit scope, and their results go straight into the markup. The card opens nothing itself. Its
 * buttons pass a page name to `onOpen`, and the open page comes back as `over`, which marks the
 * account button as current and pauses the usage figures while their own page is open. A poll
 * keeps asking the controller for fresh data, since spending elsewhere isn't announced.
 */
import { useId } from 'react'
import { creditScopeOf } from '#account/credits/creditGrants.ts'
import { useUsageFigures } from '#account/credits/usage/useUsageFigures.ts'
import { useBalance } from '#account/credits/useBalance.ts'
import { WalletBalanceNumber } from '#account/credits/WalletBalanceNumber.tsx'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import type { MePageProps } from '../pages.ts'
import { AvatarButton } from '../profile/AvatarButton.tsx'
import { useMyProfile } from '../profile/useMyProfile.ts'
import styles from './MeAccountCard.module.css'
import { RelayStatus } from './RelayStatus.tsx'

/**
 * In milliseconds, so the poll below runs every half minute.
 */
const balanceMs = 30_000

/** Who is signed in, whether the relay is reached, and what the account has left. */
export function MeAccountCard({ ctl, onOpen, over }: Omit<MePageProps, 'onBack'>) {
  const tr = useTr()
  // An empty `name` shows as not signed in and an empty `username` as a dash. The hint to set a
  // nickname waits for `profile`, so it doesn't show up while the profile is still unknown.
  const { username, name, profile } = useMyProfile(ctl)
  const balance = useBalance(ctl)
  const scope = useController(ctl, creditScopeOf)
  // Prefix for the ids that `aria-describedby` points at. The button's `aria-label` replaces its
  // content as the accessible name, so the name and account lines have to be tied back in as its
  // description.
  const id = useId()
  // The relay doesn't tell what an assistant's work has cost.
  useVisiblePolling(() => ctl.fetchHosted(), balanceMs)
  return (
    <Card>
      <div className={styles.person}>
        <AvatarButton ctl={ctl} />
        <div className={styles.words}>
          <button
            type="button"
            className={styles.account}
            aria-label={tr('个人账号')}
            aria-describedby={`${id}name ${id}lines`}
            aria-current={over === 'account' || undefined}
            onClick={() => onOpen('account')}
          >
            <span id={`${id}name`} className={styles.name}>
              {name || tr('未登录')}
            </span>
            <span id={`${id}lines`} className={styles.lines}>
              <span className={styles.line}>
                {tr('账号')}: {username || '-'}
              </span>
              {profile && !profile.nickname && <span className={styles.hint}>{tr('设置昵称')}</span>}
            </span>
          </button>
          <RelayStatus ctl={ctl} />
        </div>
        <Icon name="chevronRight" size={16} />
      </div>
      <div className={styles.wallet}>
        <div className={styles.balance}>
          <p className={styles.caption}>{tr('账户余额')}</p>
          <WalletBalanceNumber balance={balance} scope={scope} />
        </div>
        <Button kind="primary" size="pill" icon="coins" onClick={() => onOpen('recharge')}>
          {tr('充值')}
        </Button>
        <UsageLink ctl={ctl} onOpen={onOpen} over={over} />
      </div>
    </Card>
  )
}

/** What was spent today, and the way to the rest. */
function UsageLink({ ctl, onOpen, over }: Omit<MePageProps, 'onBack'>) {
  const tr = useTr()
  const locale = useLocale()
  const { overview, isOfToday } = useUsageFigures(ctl, { paused: over === 'usage' })
  // Figures that aren't of today count as unknown. Zero credits still show, because they become
  // the text "0", which is truthy, unlike the number 0.
  const credits = isOfToday ? overview?.today.credits.toLocaleString(locale) : undefined
  // While this is undefined, the button has no description and its text is only the link's own
  // words.
  const spent = credits && `${tr('今日消耗')} ${credits} ${tr('积分')}`
  return (
    <button
      type="button"
      className={styles.usage}
      aria-label={tr('消耗统计')}
      aria-description={spent}
      onClick={() => onOpen('usage')}
    >
      {spent && `${spent} · `}
      {tr('查看消耗统计')}
      <Icon name="chevronRight" size={12} />
    </button>
  )
}
