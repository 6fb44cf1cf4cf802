import { ComposerSendButton } from '#composer/ComposerCard.tsx'
import { useTr } from '#i18n/locale.ts'
import { AudioMessagePlayer } from '#media/audio/player/VoiceMessageBubble.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './VoiceDraftPreview.module.css'

/** A recording that waits in the composer: it can be heard, sent and deleted. */
export function VoiceDraftPreview({ chat, disabled }: { chat: ConversationCoordinator; disabled?: boolean }) {
  const tr = useTr()
  const { draft, error } = useStore(chat.voice)
  if (!draft) return null
  const { url: source, mediaType, durationMs, waveform } = draft
  const send = () => void chat.sendVoiceDraft()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a recording is no form
    <div role="group" aria-label={tr('语音预览')}>
      <AudioMessagePlayer
        audio={{ type: 'audio', source, mediaType, durationMs, waveform }}
        resolveSource={async (source) => source}
        draftActions={
          <>
            <IconButton
              icon="trash"
              label={tr('删除录音')}
              disabled={disabled}
              data-once
              onClick={() => void chat.voice.discard()}
            />
            <ComposerSendButton label={tr('发送录音')} disabled={disabled} onPress={send} />
          </>
        }
      />
      {error && (
        <div className={styles.failure}>
          <p>{tr('录音已保留，可重试发送')}</p>
          <p role="alert" className={styles.reason}>
            {tr(error)}
          </p>
          <Button size="small" disabled={disabled} onClick={send}>
            {tr('重试发送')}
          </Button>
        </div>
      )}
    </div>
  )
}
