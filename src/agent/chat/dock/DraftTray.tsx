import { type RefObject, useEffect } from 'react'
import { flushSync } from 'react-dom'
import { takePhotoFile, takeVideoFile } from '#composer/attachments/takeFiles.ts'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { setComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import { PlusTray, type PlusTrayItem } from '#composer/tray/PlusTray.tsx'
import { RecentPhotoButton } from '#composer/tray/RecentPhotoButton.tsx'
import { useTr } from '#i18n/locale.ts'
import { useInterruptedPhoto } from '#media/capture/camera/useInterruptedPhoto.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { AssistantCalls } from '../calls/useAssistantCalls.ts'
import { isActiveFusion } from '../session/FusionSettings.ts'

interface Props {
  chat: ConversationCoordinator
  calls?: AssistantCalls
  field: RefObject<ComposerField | null>
  open: boolean
  onClose: () => void
  onSketch: () => void
  onPlace: () => void
  /** Records a meeting, where the assistant can sum one up. */
  onMeeting?: () => void
}

/** What a message to the assistant can carry besides its text. */
export function DraftTray({ chat, calls, field, open, onClose, onSketch, onPlace, onMeeting }: Props) {
  const tr = useTr()
  const { draft, pictures, binding } = chat
  const place = [binding.account, binding.imageDraftKey] as const
  useInterruptedPhoto(place, (photo) => void pictures.add([photo]))
  const fusion = useStore(chat.fusion)
  const hasWords = useStore(draft, ({ text }) => text.trim() !== '')
  const isFusion = isActiveFusion(fusion.saved)
  useEffect(() => {
    if (open) pictures.expect()
  }, [open, pictures])
  const chooseVideos = async () => draft.addFiles((await openMediaPicker(pickerPreset('aiVideo'))).items)
  const command = () => {
    // The menu is for whoever types.
    flushSync(() => setComposerVoiceMode('ai', false))
    draft.write('/')
    writeOn(field.current)
  }
  const items: (PlusTrayItem | false | undefined)[] = [
    {
      key: 'photo',
      icon: 'camera',
      label: tr('拍照'),
      onClick: () => void takePhotoFile(place).then((files) => pictures.add(files)),
    },
    {
      key: 'film',
      icon: 'video',
      label: tr('拍视频'),
      onClick: () => void takeVideoFile().then(draft.addFiles),
    },
    { key: 'sketch', icon: 'pencil', label: tr('打开画布'), onClick: onSketch },
    { key: 'album', icon: 'image', label: tr('相册'), onClick: () => void pictures.addImagesFromSource() },
    { key: 'video', icon: 'video', label: tr('视频'), onClick: () => void chooseVideos() },
    {
      key: 'file',
      icon: 'paperclip',
      label: tr('文件'),
      onClick: () => void chooseFiles({ multiple: true }).then(draft.addFiles),
    },
    { key: 'place', icon: 'pin', label: tr('位置'), onClick: onPlace },
    chat.binding.world !== 'workspace' && {
      key: 'command',
      sign: '/',
      label: tr('命令'),
      // It would take the place of what is written.
      disabled: hasWords,
      onClick: command,
    },
    chat.binding.world !== 'workspace' && {
      key: 'fusion',
      icon: 'overlap',
      label: tr('融合商议'),
      sub: fusion.unsupported ? tr('这台不支持') : isFusion ? `×${fusion.saved?.models.length}` : undefined,
      on: isFusion && !fusion.unsupported,
      dim: fusion.unsupported !== undefined,
      onClick: () => chat.fusion.openFusionSettings(),
    },
    calls?.voice && {
      key: 'call',
      icon: 'phone',
      label: tr('打电话'),
      disabled: calls.voice === 'asking',
      onClick: () => calls.ask(false),
    },
    calls?.video && {
      key: 'video-call',
      icon: 'video',
      label: tr('视频通话'),
      disabled: calls.video === 'asking',
      onClick: () => calls.ask(true),
    },
    onMeeting && { key: 'meeting', icon: 'mic', label: tr('会议记录'), onClick: onMeeting },
  ]
  return (
    <PlusTray
      open={open}
      onClose={onClose}
      label={tr('更多')}
      items={items.filter((item) => item !== false && item !== undefined)}
      above={
        <RecentPhotoButton
          open={open}
          onTake={(photo) => {
            onClose()
            void pictures.addPicked(photo)
          }}
        />
      }
    />
  )
}
