/*
 * Draws the header over one computer's session list: its name, whether it is online, the way back
 * to the other computers, and buttons to further views. Files and skills are handed to the parent
 * through onPanel, while the web preview opens as a room of its own, in the native app only and
 * for an online computer that isn't a cloud host.
 */
import { hostName } from '#hosts/manage/computers.ts'
import { useTr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { Status } from '#ui/kit/Dot.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { openRoom } from '#ui/rooms.ts'
import type { SessionPanel } from './SessionPanel.ts'

interface Props {
  host: HostRow
  /** The computer is there and has told its folder. */
  isReady: boolean
  onPanel: (panel: SessionPanel) => void
  onBack: () => void
}

export function SessionListHeader({ host, isReady, onPanel, onBack }: Props) {
  const tr = useTr()
  // Set only until the folder has been told. It then replaces the file button's usual title, so
  // the disabled button says what it waits for; the skills button can be used meanwhile.
  const waiting = isReady ? undefined : tr('正在读取电脑目录…')
  return (
    <PageHeader
      title={isCloudHostId(host.device) ? hostName(host, tr) : host.name || tr('对话')}
      note={
        <>
          <Status on={host.online}>{tr(host.online ? '在线' : '离线')}</Status> · {tr('对话列表')}
        </>
      }
      backLabel={tr('切换电脑')}
      onBack={onBack}
      actions={
        <>
          {isNativeApp && host.online && !isCloudHostId(host.device) && (
            <IconButton
              icon="globe"
              label={tr('网页预览')}
              onClick={() => openRoom({ room: 'preview', host: host.device })}
            />
          )}
          <IconButton
            icon="folder"
            label={tr('文件收发')}
            title={waiting ?? tr('收发文件 / 新建文件夹')}
            disabled={!isReady}
            onClick={() => onPanel({ kind: 'files' })}
          />
          <IconButton icon="puzzle" label={tr('管理技能')} onClick={() => onPanel({ kind: 'skills' })} />
        </>
      }
    />
  )
}
