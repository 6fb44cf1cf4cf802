/*
 * Draws the card with the user's name, the state of the relay and the balance. All of it is read
 * from the controller through one selector, and the connection state worked out from it also goes
 * to the nickname hook. Values that aren't there yet get a stand-by text or zero, so the card can
 * be drawn before anybody is signed in.
 */
import { CreditsCounter } from '#account/credits/CreditsCounter.tsx'
import { creditScopeKey } from '#account/credits/creditGrants.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Card } from '#ui/kit/Card.tsx'
import styles from './AccountCard.module.css'
import { useNickname } from './useNickname.ts'

/**
 * Pending reads the same as online. A status without an entry here is shown as "未连接", which is why
 * the lookup below has a fallback.
 */
const statusTexts = { online: '已连接中继', pending: '已连接中继', connecting: '连接中…' }

/** Who is signed in, whether the relay is reached, and what the account has left. */
export function AccountCard({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const { status, username, balance, base } = useController(ctl, (ctl) => ({
    status: ctl.status,
    username: ctl.username || ctl.account,
    balance: ctl.balance,
    base: ctl.httpAuth()?.base ?? '',
  }))
  // Decides both when the nickname hook is told there is a connection and whether data-on is set
  // on the status; when false, the attribute is left out altogether.
  const connected = status === 'online' || status === 'pending'
  // An empty nickname also falls back to the username. If that is empty too, the card says "未登录",
  // while the account line shows "-".
  const name = useNickname(ctl, connected) || username
  return (
    <Card>
      <div className={styles.person}>
        <Avatar name={name} account={username} size={56} />
        <div className={styles.names}>
          <p className={styles.name}>{name || tr('未登录')}</p>
          <p className={styles.account}>
            {tr('账号')}: {username || '-'}
          </p>
        </div>
        <p className={styles.status} role="status" data-on={connected || undefined}>
          {tr(statusTexts[status as keyof typeof statusTexts] ?? '未连接')}
        </p>
      </div>
      <div className={styles.wallet}>
        <p className={styles.caption}>{tr('账户余额')}</p>
        <div className={styles.balance}>
          <CreditsCounter balance={balance ?? 0} scope={creditScopeKey(base, username)} unit={tr('积分')} />
        </div>
      </div>
    </Card>
  )
}
