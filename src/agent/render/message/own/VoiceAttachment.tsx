/*
 * Draws a player for a recording and gives it a way to fetch the sound through the reader from the
 * context.
 */
import { useContext } from 'react'
import { HostMediaReaderContext, LeanBlockContext } from '#agent/render/contexts.ts'
import { useTr } from '#i18n/locale.ts'
import { resolveAudioUrl } from '#media/audio/player/audioSources.ts'
import { AudioMessagePlayer } from '#media/audio/player/VoiceMessageBubble.tsx'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'

/** A spoken message, whose sound lies on the computer. */
export function VoiceAttachment({ audio }: { audio: AudioPart }) {
  const tr = useTr()
  const read = useContext(HostMediaReaderContext)
  const scope = useContext(LeanBlockContext)?.key
  const resolve = (source: string) =>
    resolveAudioUrl(
      source,
      async (path) => {
        // A missing reader doesn't keep the player from being drawn; it only makes the reading
        // fail, with a message in the user's language.
        if (!read) throw new Error(tr('无法读取语音消息'))
        const found = await read(path)
        if (!found) throw new Error(tr('音频加载失败'))
        return found
      },
      scope,
    )
  return <AudioMessagePlayer audio={audio} resolveSource={resolve} />
}
