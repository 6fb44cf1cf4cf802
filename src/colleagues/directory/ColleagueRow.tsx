/*
 * Draws one colleague of the directory as a wide button, a menu button and, at times, a note. A
 * tap on the wide part calls `onOpen`; holding it for 480 ms or tapping the dots calls `onMenu`.
 * The row keeps no state: the parent decides through `isNoted` whether a failed try to open is
 * explained, and the row picks the words from `presence`.
 */
import { useId } from 'react'
import { useTr } from '#i18n/locale.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import type { HostPresence } from '#people/roster/hostPresence.ts'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import styles from './ColleagueDirectory.module.css'
import { type DirectoryRow, isAway } from './sections.ts'

/** Why a colleague can't be talked to. */
export const unreachable: Record<Exclude<HostPresence, 'online'>, string> = {
  offline: ' 现在没开机，等它上线再打开这条对话。',
  'host-gone': ' 的宿主设备已删除 —— 这条对话暂时打不开；它重新登录会自己回来。',
  unknown: '这一刻读不到账号下的电脑列表 —— 等读到了再打开。',
}

const holdMs = 480

interface Props {
  row: DirectoryRow
  isCurrent: boolean
  /** The user tried to open it while that isn't possible. */
  isNoted: boolean
  onOpen: () => void
  onMenu: () => void
}

export function ColleagueRow({ row, isCurrent, isNoted, onOpen, onMenu }: Props) {
  const tr = useTr()
  // The wide button isn't disabled for a colleague who is away, so the tap still reaches `onOpen`
  // and the parent can answer it with `isNoted`.
  const { colleague, line, place, presence } = row
  const { avatar, busy, name, pinnedAt } = colleague
  // The dots button has the same label in every row; pointing it at this id tells a screen reader
  // whose menu it opens.
  const nameId = useId()
  // These props are spread after `onClick`, so a handler of the same name among them would replace
  // `onOpen`.
  const hold = useLongPress(onMenu, holdMs)
  // False, and so not drawn, unless a try was noted and the computer isn't online. With place
  // "Mac" and `offline` it reads "Mac 现在没开机…"; the text for `unknown` is a whole sentence, so the
  // place is left out there.
  const note =
    isNoted && presence !== 'online' && (presence === 'unknown' ? '' : place) + tr(unreachable[presence])
  // `|| undefined` takes the attributes away when they are false; React would otherwise write them
  // out as the text "false".
  return (
    <div className={styles.row} data-away={isAway(row) || undefined} aria-current={isCurrent || undefined}>
      <button type="button" className={styles.open} onClick={onOpen} {...hold}>
        <AgentAvatar name={name} avatar={avatar} />
        <span className={styles.words}>
          <span className={styles.name}>
            <bdi id={nameId}>{name}</bdi>
            {pinnedAt && <Icon name="pin" size={16} />}
            {busy && (
              <span role="img" aria-label={tr('正在工作')}>
                <Spinner />
              </span>
            )}
          </span>
          <span className={styles.line}>{line}</span>
        </span>
      </button>
      <IconButton
        icon="dots"
        size={20}
        tone="dim"
        label={tr('同事操作')}
        aria-describedby={nameId}
        onClick={onMenu}
      />
      {note && (
        <p role="status" className={styles.note}>
          {note}
        </p>
      )}
    </div>
  )
}
