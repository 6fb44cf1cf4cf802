/*
 * Draws one computer as a large button with its name, state and build, and next to it a menu for
 * its care. The card reads the row and hands the callbacks for the menu on untouched. ComputerMenu
 * builds its entries from the callbacks that are present, so a caller decides what is offered by
 * what it passes. Removal is the one entry that asks again before its callback runs.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Menu, type MenuItem } from '#ui/kit/Menu.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import styles from './ComputerCard.module.css'
import { canUpdateDesktop, hostName, hostVersionLabel, platformLabel } from './computers.ts'

interface Props {
  host: HostRow
  /** It is the one in use. */
  current?: boolean
  /** The relay region that sees it. */
  node?: string
  /**
   * An ordinary computer can be opened while it is off; the button of a cloud one is disabled
   * then.
   */
  onSelect: () => void
  /** Without it there is no menu. */
  onRename?: () => void
  /** Only for one that is known to be off. */
  onForget?: (() => void) | undefined
  /** Whether it has yet to hear something that the user wrote or ordered. */
  isAwaited?: (() => boolean) | undefined
  /**
   * Passing it is not enough for an entry: canUpdateDesktop must accept the row as well.
   */
  onMaintain?: () => void
  /** `null` for a computer whose screen can't be shown: the menu then says why. */
  onRemoteDesktop?: (() => void) | null
}

/** One computer in a `Card`: a press opens it, to be read while it is off; its menu looks after it. */
export function ComputerCard({ host, current, node, onSelect, onRename, onForget, ...care }: Props) {
  const tr = useTr()
  const { device, client, online, platform, storage } = host
  const isCloud = isCloudHostId(device)
  // A cloud row names its workspace in place of a platform, and says "已领取" where another says
  // "在线".
  const state = isCloud
    ? `${tr('云端工作空间')} · ${tr(online ? '已领取' : '离线')}`
    : `${tr(platformLabel(platform))} · ${tr(online ? '在线' : '离线')}`
  return (
    <div className={styles.card} data-offline={!online || undefined} data-current={current || undefined}>
      <button
        type="button"
        className={styles.open}
        disabled={isCloud && !online}
        aria-current={current || undefined}
        onClick={onSelect}
      >
        <IconFace
          icon={isCloud ? 'cloud' : client === 'cli' ? 'server' : 'laptop'}
          size={40}
          online={online}
        />
        <span className={styles.text}>
          <span className={styles.first}>
            <b className={styles.name} dir="auto">
              {hostName(host, tr)}
            </b>
            {node && <Tag title={tr('所在节点')}>{node}</Tag>}
            {current && <Tag>{tr('当前')}</Tag>}
          </span>
          <span className={styles.state}>
            {state}
            <span className={styles.build}>
              <span>{hostVersionLabel(host, tr)}</span>
              {storage === 'sqlite' && <span>SQLite</span>}
            </span>
            {storage === 'file' && <span className={styles.warning}>{tr('文件存储(降级)')}</span>}
          </span>
        </span>
      </button>
      {!isCloud && onRename && <ComputerMenu host={host} onRename={onRename} onForget={onForget} {...care} />}
    </div>
  )
}

const loss = '它的对话和 AI 同事也会从手机上消失。'
const lossWithMessages = '它的对话和 AI 同事也会从手机上消失，包括还没送到它那里的消息。'

/**
 * onRename is required here because the card draws the menu only when it has one.
 */
type MenuProps = Pick<Props, 'host' | 'onForget' | 'isAwaited' | 'onMaintain' | 'onRemoteDesktop'> &
  Required<Pick<Props, 'onRename'>>

function ComputerMenu({ host, onRename, onForget, isAwaited, onMaintain, onRemoteDesktop }: MenuProps) {
  const tr = useTr()
  // One state holds both steps: undefined is closed, an anchor alone shows the actions, and an
  // anchor with a loss shows the question about removal.
  const [menu, setMenu] = useState<{ anchor: Element; loss?: string }>()
  const close = () => setMenu(undefined)
  const label = `${tr('电脑操作')} · ${hostName(host, tr)}`

  const actions: MenuItem[] = [{ label: tr('改名'), icon: 'pencil', onSelect: onRename }]
  if (onRemoteDesktop !== undefined) {
    // null gives the note about unsupported clients, even if the computer is off as well. With a
    // callback, an offline computer gives "电脑离线", and an online one gives false, which leaves the
    // entry enabled.
    const obstacle = !onRemoteDesktop ? '仅支持 Windows / macOS 桌面客户端' : !host.online && '电脑离线'
    // Placed at the front, so it stands above the entry for renaming that the list began with.
    actions.unshift({
      label: tr('远程桌面'),
      icon: 'laptop',
      ...(obstacle && { disabled: true, note: tr(obstacle) }),
      onSelect: () => onRemoteDesktop?.(),
    })
  }
  if (onMaintain && canUpdateDesktop(host)) {
    actions.push({ label: tr('更新 / 重启'), icon: 'refresh', onSelect: onMaintain })
  }
  if (onForget) {
    // Whether messages are still waiting is asked at this press, so the warning fits that moment
    // and stays the same while the question is open. The anchor is kept, so the question opens at
    // the same button.
    const ask = () => menu && setMenu({ ...menu, loss: isAwaited?.() ? lossWithMessages : loss })
    actions.push({ label: tr('移除'), icon: 'trash', danger: true, onSelect: ask })
  }
  // The question needs onForget at each render: if the caller withdraws it while the question is
  // open, the menu falls back to its actions. Cancelling stores the anchor without a loss and so
  // returns to the actions instead of closing.
  const question: MenuItem[] | undefined =
    menu?.loss && onForget
      ? [
          { label: tr('确认移除'), note: tr(menu.loss), icon: 'trash', danger: true, onSelect: onForget },
          { label: tr('取消'), onSelect: () => setMenu({ anchor: menu.anchor }) },
        ]
      : undefined

  // The key of the menu changes between "false" and "true" with the question, so React mounts a
  // new Menu for each step and carries no inner state from one to the other.
  return (
    <>
      <IconButton
        icon="dots"
        tone="faint"
        label={label}
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        onClick={(event) => setMenu({ anchor: event.currentTarget })}
      />
      {menu && (
        <Menu
          key={String(question !== undefined)}
          label={label}
          items={question ?? actions}
          anchor={menu.anchor}
          close={close}
        />
      )}
    </>
  )
}
