/*
 * Lists the assistants between which the user can switch, and reports the chosen host to the
 * caller. When the conversation is with the cloud, a fixed row stands for it and its own entry is
 * taken out of the list. The sheet closes itself before it calls back.
 */
import { hostName, platformLabel } from '#hosts/manage/computers.ts'
import { useTr } from '#i18n/locale.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { counted } from '#shared/text/translate.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './sheets.module.css'

interface Props {
  hosts: readonly HostRow[]
  /** The computer of this conversation. */
  current?: string
  /** It is the assistant in the cloud, which may be missing among them. */
  isCloud: boolean
  /**
   * Not called when the current computer is picked again.
   */
  onSwitch: (host: HostRow) => void
  /** To the list of all assistants and computers. */
  onAll: () => void
  close: Close
}

export function AssistantSwitchSheet({ hosts, current, isCloud, onSwitch, onAll, close }: Props) {
  const tr = useTr()
  // The cloud has its own selected row below, so its entry is dropped here lest it appear twice.
  // The fixed row also covers the case where the hosts lack it.
  const others = isCloud ? hosts.filter(({ device }) => device !== current) : hosts
  // Cloud hosts are not counted as online computers, though they do count as assistants. With the
  // current cloud, one computer online and one offline, this gives 1 online and 3 assistants.
  const online = others.filter(({ device, online }) => online && !isCloudHostId(device)).length
  // The added one is the fixed cloud row, which is not among the others.
  const count = others.length + (isCloud ? 1 : 0)
  // A cloud host gets the same note whether or not it is online; only computers show their
  // platform and state.
  const noteOf = ({ device, platform, online }: HostRow) =>
    isCloudHostId(device)
      ? tr('随时继续你的任务')
      : `${tr(platformLabel(platform))} · ${online ? tr('在线') : tr('离线')}`
  const choose = (host: HostRow) => {
    // Closing comes first for every row, so picking the current one just puts the sheet away.
    close()
    if (host.device !== current) onSwitch(host)
  }
  return (
    <Sheet
      title={tr('切换助理')}
      close={close}
      actions={
        <Button
          size="tall"
          onClick={() => {
            close()
            onAll()
          }}
        >
          {tr('全部助理与电脑')}
        </Button>
      }
    >
      <p className={styles.note}>
        {online} {tr('台在线')} · {counted(count, tr('位助理'))}
      </p>
      <div className={styles.rows}>
        {isCloud && (
          <Row
            leading={<IconFace icon="globe" size={40} />}
            title={tr('我的云 Nimbra')}
            note={tr('随时继续你的任务')}
            selected
            onClick={close}
          />
        )}
        {others.map((host) => (
          <Row
            key={host.device}
            leading={
              <IconFace
                icon={isCloudHostId(host.device) ? 'globe' : 'laptop'}
                size={40}
                online={host.online}
              />
            }
            title={hostName(host, tr)}
            note={noteOf(host)}
            selected={host.device === current}
            onClick={() => choose(host)}
          />
        ))}
      </div>
    </Sheet>
  )
}
