/*
 * Shows on iOS how mail servers can be entered on a computer, with a button for each host that is
 * online and supports remote desktop. A tap tells the owner through onOpen and then opens the
 * remoteDesktop room for that host.
 */
import { useTr } from '#i18n/locale.ts'
import { isIos } from '#platform/native.ts'
import { supportsRemoteDesktop } from '#relay/hosts/supportsRemoteDesktop.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { openRoom } from '#ui/rooms.ts'
import styles from './DesktopHint.module.css'

interface Props {
  ctl: MultiNodeController
  canEnterServers: boolean
  disabled?: boolean
  /** A computer's screen is about to cover this one. */
  onOpen?: () => void
}

/** An iPhone finds mail servers by itself; others are entered on one of the user's computers. */
export function DesktopHint({ ctl, canEnterServers, disabled, onOpen }: Props) {
  const tr = useTr()
  const hosts = useController(ctl, (ctl) => ctl.hosts)
  // The hooks stand above the early returns because React needs them called in the same order on
  // each render.
  if (!isIos) return null
  const computers = hosts.filter((host) => host.online && supportsRemoteDesktop(host))
  // Without a computer the hint is still useful where the phone can't enter servers, as its text
  // then asks to connect one.
  if (!computers.length && canEnterServers) return null
  const text = computers.length
    ? '手动配置可通过远程桌面完成。在电脑的邮箱设置中填写服务器和密码，由该电脑保存并收发邮件。'
    : 'iOS 本机按域名发现邮箱服务器。要手动填写服务器，请先连接一台在线的 Mac 或 Windows 桌面客户端。'
  return (
    <div className={styles.hint}>
      <p>{tr(text)}</p>
      {computers.map(({ device, name }) => {
        // An empty name counts as missing too, hence || and not ??.
        const hostLabel = name || tr('未命名电脑')
        return (
          <Button
            key={device}
            wide
            disabled={disabled}
            onClick={() => {
              // The sheet is told to close before the room opens.
              onOpen?.()
              openRoom({ room: 'remoteDesktop', hostId: device, hostLabel })
            }}
          >
            <span className={styles.name}>
              {tr('远程桌面')} · {hostLabel}
            </span>
          </Button>
        )
      })}
    </div>
  )
}
