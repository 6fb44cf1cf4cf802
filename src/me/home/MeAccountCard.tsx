import { CreditsCounter } from '#account/credits/CreditsCounter.tsx'
import { creditScopeKey } from '#account/credits/creditGrants.ts'
import { useTr } from '#i18n/locale.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import type { MePageProps } from '../pages.ts'
import { AvatarButton } from '../profile/AvatarButton.tsx'
import { useMyProfile } from '../profile/useMyProfile.ts'
import styles from './MeAccountCard.module.css'
import { RelayStatus } from './RelayStatus.tsx'

/** Who is signed in, whether the relay is reached, and what the account has left. */
export function MeAccountCard({ ctl, onOpen }: Pick<MePageProps, 'ctl' | 'onOpen'>) {
  const tr = useTr()
  const { username, name, profile } = useMyProfile(ctl)
  const balance = useController(ctl, ({ balance }) => balance ?? 0)
  const scope = useController(ctl, (ctl) => creditScopeKey(ctl.httpAuth()?.base ?? '', username))
  return (
    <Card>
      <div className={styles.person}>
        <AvatarButton ctl={ctl} />
        <button
          type="button"
          className={styles.account}
          aria-label={tr('个人账号')}
          onClick={() => onOpen('account')}
        >
          <span className={styles.name}>{name || tr('未登录')}</span>
          <span className={styles.line}>
            {tr('账号')}: {username || '-'}
            {profile && !profile.nickname && ` · ${tr('设置昵称')}`}
          </span>
        </button>
        <RelayStatus ctl={ctl} />
        <Icon name="chevronRight" size={16} />
      </div>
      <div className={styles.wallet}>
        <p className={styles.caption}>{tr('账户余额')}</p>
        <div className={styles.balance}>
          <CreditsCounter balance={balance} scope={scope} unit={tr('积分')} />
        </div>
      </div>
    </Card>
  )
}
