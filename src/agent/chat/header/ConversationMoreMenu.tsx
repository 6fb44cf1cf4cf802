/*
 * Builds the conversation's menu as a list of items, pushed in the order in which they appear.
 * Each condition weighs the kind of session, where it runs and what its computer can do; an item
 * that can't apply is left out, while one that only has to wait is shown disabled. Sharing is the
 * one action with state of its own here, and the others go to a callback or open a room.
 */
import { useState } from 'react'
import { shareSession } from '#agent/sessions/shareConversationLink.ts'
import { hostName } from '#hosts/manage/computers.ts'
import { useTr } from '#i18n/locale.ts'
import { supportsRemoteDesktop } from '#relay/hosts/supportsRemoteDesktop.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useAttentionMenuItem } from '#ui/attention/attentionInbox.ts'
import { MenuButton, type MenuItem } from '#ui/kit/Menu.tsx'
import { openRoom } from '#ui/rooms.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  /** Opens the files of the conversation's computer. */
  onFiles: () => void
  onNewChat?: () => void
  onNewTopic: () => void
  /** Opens the browser that the assistant uses here. */
  onBrowser: () => void
  onSettings: () => void
  /** Opens what other programs need to talk to the AI colleague. */
  onApi: () => void
  /** Missing while that is under way. */
  onRestartCloud?: () => void
}

export function ConversationMoreMenu({
  ctl,
  chat,
  onFiles,
  onNewChat,
  onNewTopic,
  onBrowser,
  onSettings,
  onApi,
  ...cloud
}: Props) {
  const tr = useTr()
  const { id, host, isCloudHost, isNew, isPhone, world } = chat.binding
  const canBrowse = useController(ctl, ({ moduleHosts }) => {
    // Reach is asked first, so a host out of reach can't browse whatever its flags say.
    if (chat.binding.reach !== 'there') return false
    // An older assistant in the cloud can't show the browser of a session with code.
    const hasBrowser = moduleHosts.some((row) => row.device === host && row.cloudCodeBrowser === 1)
    // The flag counts only for a code session in the cloud: a workspace session there, or any
    // session on another computer, passes without it.
    return !isCloudHost || world === 'workspace' || hasBrowser
  })
  // Searched among the hosts only, not the module hosts; without a match there is no remote
  // desktop item.
  const computer = useController(ctl, ({ hosts }) => hosts.find(({ device }) => device === host))
  const colleague = useStore(chat.colleague)
  const { record, messages } = useStore(chat.transcript)
  // Either field is enough, so a record that carries just the id still counts as a colleague's.
  const isColleague = Boolean(record?.colleague || record?.colleagueId)
  const [isSharing, setSharing] = useState(false)
  const shareConversation = async () => {
    // Set before the wait, so the item is disabled and reads as under way until sharing is done.
    setSharing(true)
    await shareSession(ctl, id, host)
    setSharing(false)
  }
  const attention = useAttentionMenuItem()
  // What wants attention comes first when there is something, and its count also goes on the menu
  // button.
  const items: MenuItem[] = attention ? [attention] : []
  if (computer && !isPhone && !colleague.moved && supportsRemoteDesktop(computer))
    items.push({
      label: tr('远程桌面'),
      icon: 'monitor',
      disabled: !computer.online,
      onSelect: () =>
        openRoom({ room: 'remoteDesktop', hostId: computer.device, hostLabel: hostName(computer, tr) }),
    })
  // A new session gets the browser only once it has messages. A colleague who has moved gets
  // neither this nor the remote desktop.
  if (host && !isPhone && !colleague.moved && (!isNew || messages.length > 0))
    items.push({
      label: tr(isCloudHost && !canBrowse ? '浏览器（请连接或升级云 Nimbra）' : '浏览器'),
      icon: 'globe',
      disabled: !canBrowse,
      onSelect: onBrowser,
    })
  // A colleague's conversation starts a new topic even if onNewChat is given; for others the item
  // depends on that callback.
  if (isColleague) items.push({ label: tr('开始新话题'), icon: 'squarePencil', onSelect: onNewTopic })
  else if (onNewChat)
    items.push({
      label: tr('新对话'),
      ...(world === 'workspace' && { note: tr('归档当前，开始新的') }),
      icon: 'squarePencil',
      onSelect: onNewChat,
    })
  // An assistant in the cloud has no such links.
  if (world === 'code' && !isCloudHost && messages.length > 0)
    items.push({
      label: tr(isSharing ? '分享中…' : '分享对话'),
      icon: 'share',
      disabled: isSharing,
      onSelect: () => void shareConversation(),
    })
  if (world === 'workspace' && !isPhone && host)
    items.push({
      label: tr('助理设置'),
      note: tr('记忆 / 人格 / 技能 / 通道'),
      icon: 'settings',
      onSelect: onSettings,
    })
  // The id comes from the colleague store and the kind from the record, so the two are checked
  // separately.
  if (colleague.id && record?.colleague?.kind !== 'oa')
    items.push({ label: tr('API 调用'), icon: 'puzzle', onSelect: onApi })
  if (cloud.onRestartCloud)
    items.push({ label: tr('重启云 Nimbra'), icon: 'refresh', onSelect: cloud.onRestartCloud })
  // Added without a condition, so the menu is never empty.
  items.push({ label: tr('文件收发'), icon: 'folder', onSelect: onFiles })
  return <MenuButton icon="more" label={tr('更多')} count={attention?.count} items={items} />
}
