/*
 * Fills the tray behind the plus button with what can be attached or opened. Pickers and cameras
 * deliver files into the chat's draft, place, code, Markdown and apps are passed to the parent as
 * a sheet to open, and remote assistance opens a layer of the visit. Which entries appear depends
 * on the peer and on whether apps are installed.
 */
import { takePhotoFile, takeVideoFile } from '#composer/attachments/takeFiles.ts'
import { PlusTray, type PlusTrayItem } from '#composer/tray/PlusTray.tsx'
import { RecentPhotoButton } from '#composer/tray/RecentPhotoButton.tsx'
import { hasInstalledApps } from '#files/phone/apps/installedApps.ts'
import { useTr } from '#i18n/locale.ts'
import { useInterruptedPhoto } from '#media/capture/camera/useInterruptedPhoto.ts'
import type { Attachment } from '#media/picker/handles/attachments.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { usePersonMarks } from '#people/contacts/useContacts.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { sameAccount } from '#shared/account/names.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { useIm } from '../../Im.ts'
import { useComposerDraft, useConv, useConversation, useVisit } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'

/** What opens over the chat from the tray. */
export type TraySheet = 'place' | 'code' | 'markdown' | 'apps'

interface Props {
  open: boolean
  onClose: () => void
  onSheet: (sheet: TraySheet) => void
}

/** Only people who aren't the user themselves have a computer to share, or can use one. */
function useCanAssist() {
  const { ctl, messaging } = useIm()
  const conv = useConv()
  const row = useConversation()
  const markOf = usePersonMarks(ctl)
  const peer = directPeer(conv, row)
  // The flag of the conversation row counts along with the user's own marks; without a row it is
  // false.
  const isBot = markOf(peer, { flag: row?.peerBot === true }) === 'bot'
  // An empty peer, as where a chat has no single person opposite, rules assistance out, and so do
  // bots, AI colleagues and the user's own account.
  return peer !== '' && !isBot && !colleagueOfAccount(peer) && !sameAccount(peer, messaging.signIn.me)
}

/** What a message can carry besides its text. */
export function ChatTray({ open, onClose, onSheet }: Props) {
  const tr = useTr()
  const composer = useComposerDraft()
  const { layers } = useVisit()
  const canAssist = useCanAssist()
  const { me } = useIm().messaging.signIn
  const conv = useConv()
  // Names where a photo belongs, by peer or else by conversation. takePhotoFile and
  // useInterruptedPhoto must get the same place, or a photo whose taking was interrupted wouldn't
  // be found again. useConversation is called left of the ||, so it runs on every render as hooks
  // must.
  const place = [me, 'im', directPeer(conv, useConversation()) || conv] as const
  useInterruptedPhoto(place, (photo) => composer.addToAttachmentTray([photo]))
  // Makes a click handler out of a source of files. composer.choose() is called before the picker
  // opens, and the function it returns receives the files once they are there; calling it
  // afterwards would tie them to a later moment of the draft.
  const choose = (files: () => Promise<readonly Attachment[]>) => () => {
    const attachFiles = composer.choose()
    void files().then(attachFiles)
  }
  const assistance: PlusTrayItem = {
    key: 'remote-assistance',
    icon: 'laptop',
    label: tr('远程协助'),
    onClick: () => layers.show({ kind: 'askAssistance' }),
  }
  const items: PlusTrayItem[] = [
    {
      key: 'photos',
      icon: 'image',
      label: tr('相册'),
      onClick: choose(async () => (await openMediaPicker(pickerPreset('im'))).items),
    },
    { key: 'camera', icon: 'camera', label: tr('拍照'), onClick: choose(() => takePhotoFile(place)) },
    { key: 'video', icon: 'video', label: tr('拍视频'), onClick: choose(takeVideoFile) },
    {
      key: 'file',
      icon: 'paperclip',
      label: tr('文件'),
      onClick: choose(() => chooseFiles({ multiple: true })),
    },
    ...(canAssist ? [assistance] : []),
    { key: 'location', icon: 'pin', label: tr('位置'), onClick: () => onSheet('place') },
    { key: 'code', sign: '</>', label: tr('代码块'), onClick: () => onSheet('code') },
    { key: 'markdown', sign: 'M', label: 'Markdown', onClick: () => onSheet('markdown') },
  ]
  // Asked on each render and added at the end, so the other entries keep their places whether or
  // not there are apps.
  if (hasInstalledApps())
    items.push({ key: 'app', icon: 'grid', label: tr('应用'), onClick: () => onSheet('apps') })
  return (
    <PlusTray
      open={open}
      onClose={onClose}
      label={tr('更多')}
      items={items}
      above={
        <RecentPhotoButton
          open={open}
          onTake={(photo) => {
            // A recent photo needs no further choice, so the tray closes before the photo is
            // attached.
            onClose()
            composer.addToAttachmentTray([photo])
          }}
        />
      }
    />
  )
}
