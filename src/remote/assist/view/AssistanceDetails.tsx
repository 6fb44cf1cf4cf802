/*
 * Draws the state of one assistance from the `about` that its parent's hook has read; it holds no
 * state of its own. What the middle shows depends on the parent: a picker handed in as `children`
 * takes the place of the computer's name. A closed session loses the list of what is allowed and
 * gets a hint about a new invitation instead.
 */
import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useRemoteTr } from '../../remoteTr.ts'
import styles from './assist.module.css'
import type { ShownAssistance } from './useRemoteAssistSession.ts'

interface Props {
  assistance: ShownAssistance
  /** The choice of a computer, for whoever is about to share one. */
  children: ReactNode
}

/** Who helps whom, with which computer, and what that allows. */
export function AssistanceDetails({ assistance, children }: Props) {
  const tr = useRemoteTr()
  const { about, label } = assistance
  // Nothing has been read yet; below this line `about` can be taken apart without checks.
  if (!about) return <p className={styles.hint}>{tr('正在读取协助状态…')}</p>
  const { code, hostName, isAtHome, isClosed, isCreator, isLive, ownersComputer, role, state } = about
  // The parent passes `false` when there is nothing to choose, which `||` skips just like a
  // missing child, so the host's name or the hint about waiting appears.
  return (
    <>
      <div role="status" className={styles.title}>
        <Tag tone={isLive ? 'ai' : 'plain'}>{label}</Tag>
        <h3>{role}</h3>
      </div>
      {children ||
        (hostName ? (
          <div className={styles.computer}>
            <IconFace icon="laptop" size={40} />
            <span className={styles.words}>
              <b>{hostName}</b>
              {ownersComputer}
            </span>
          </div>
        ) : (
          !isClosed && <p className={styles.hint}>{tr('等待对方接受并选择自己的电脑。')}</p>
        ))}
      {isClosed ? (
        <p className={styles.hint}>{tr('本次协助已结束。如需再次连接，请发送新的邀请。')}</p>
      ) : (
        <ul className={styles.promises}>
          {['可查看电脑屏幕、操作鼠标和键盘', '仅本次有效，双方可随时结束协助'].map((promise) => (
            <li key={promise}>
              <Icon name="check" size={16} full />
              {tr(promise)}
            </li>
          ))}
        </ul>
      )}
      {!isAtHome && <p className={styles.hint}>{tr('请回到双方原始私聊中的邀请处理。')}</p>}
      {isCreator && state === 'pending' && code && (
        <p className={styles.code}>
          {tr('协助码')}
          <b>{code}</b>
        </p>
      )}
    </>
  )
}
