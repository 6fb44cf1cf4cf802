/*
 * Shows the voices for an audio or video call, grouped by gender and narrowed by a search, with
 * buttons to hear a sample and to dial. The sheet holds the tapped voice and the query and derives
 * the rest on each render; the player lives in a separate component keyed by selected voice and
 * query, so a change of either discards it with its sample. Dialling runs in a fixed order: the
 * sample is paused, the sheet is asked to close, then the caller gets the voice id.
 */
import { useRef, useState } from 'react'
import {
  availableCallVoices,
  availableVideoCallVoices,
  type CallVoice,
  findCallVoice,
  groupVoicesByGender,
  searchCallVoices,
  voiceGenderLabels,
} from '#calls/ui/voices/callVoices.ts'
import { pickCatalogueVoice } from '#calls/ui/voices/pickCallVoice.ts'
import { VoicePortrait } from '#calls/ui/voices/VoicePortrait.tsx'
import { useTr } from '#i18n/locale.ts'
import { useSoundTrack } from '#media/audio/player/useSoundTrack.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './CallVoiceSheet.module.css'

interface Props {
  account: string
  video: boolean
  /** The voices of the catalogue that may be used in video calls. */
  seed: readonly string[]
  /** Whether those of the speech service may, too. */
  vesso: boolean
  /** More of its voices that are open to the account. */
  extras: readonly string[]
  /**
   * Gets the id of the selected voice, after onClose has been called.
   */
  onDial: (voiceId: string) => void
  onClose: Close
}

/** Asks with which voice the assistant should speak, and calls it. */
export function CallVoiceSheet({ account, video, seed, vesso, extras, onDial, onClose }: Props) {
  const tr = useTr()
  const { inputProps, applied: query } = useSearchBox()
  const [chosen, setChosen] = useState<string>()
  const voices = video ? availableVideoCallVoices(seed, vesso, extras) : availableCallVoices(extras)
  // A tapped voice counts only as long as it is on offer. If the lists change while the sheet is
  // open and the voice drops out, the selection falls back to the catalogue's pick. The check uses
  // the unfiltered list, so a search that hides the chosen voice doesn't deselect it.
  const isOffered = chosen !== undefined && voices.some(({ id }) => id === chosen)
  const selected = isOffered ? chosen : pickCatalogueVoice(video, seed, vesso, extras)
  const groups = groupVoicesByGender(searchCallVoices(query, voices))

  const scroller = useRef<HTMLDivElement>(null)
  // Audio and video offer different lists, so each has its own remembered place per account.
  const place = JSON.stringify(['tovra.mobile.scroll', account, 'call-voices', video ? 'video' : 'audio'])
  // No place is passed during a search, since an offset in a filtered list says nothing about the
  // full one.
  const { onScroll } = useScrollMemory(scroller, true, query ? undefined : place)
  return (
    <Sheet
      title={tr('选择音色')}
      close={onClose}
      tall
      actions={
        // Whoever goes on searching or takes another voice has heard enough of this one.
        <VoiceActions
          key={`${selected} ${query}`}
          voice={findCallVoice(selected)}
          video={video}
          onDial={(voiceId) => {
            onClose()
            onDial(voiceId)
          }}
        />
      }
    >
      <div className={styles.content}>
        <SearchField {...inputProps} placeholder={tr('搜索…')} />
        <div ref={scroller} className={styles.list} onScroll={onScroll}>
          {groups.map(({ gender, voices }) => (
            <section key={gender}>
              <h3 className={styles.heading}>{tr(voiceGenderLabels[gender])}</h3>
              {voices.map(({ id, name }) => (
                <Row
                  key={id}
                  leading={<VoicePortrait id={id} />}
                  title={name}
                  selected={id === selected}
                  onClick={() => setChosen(id)}
                />
              ))}
            </section>
          ))}
          {!groups.length && <p className={styles.none}>{tr('没有匹配项')}</p>}
        </div>
      </div>
    </Sheet>
  )
}

interface ActionsProps {
  voice: CallVoice | undefined
  video: boolean
  onDial: (voiceId: string) => void
}

/**
 * An undefined voice disables both buttons, and that is what lets the handlers below assert that
 * it exists.
 */
function VoiceActions({ voice, video, onDial }: ActionsProps) {
  const tr = useTr()
  const [clip, { isPlaying, position, duration }] = useSoundTrack({
    load: async () => voice!.preview,
    onUnplayable: () => showToast(tr('音频加载失败')),
  })
  const listen = () => {
    // Stopping rewinds as well: the next tap plays the sample from its start instead of resuming
    // it.
    if (isPlaying) void clip.seek(0)
    void clip.toggle()
  }
  const dial = () => {
    // Silences the sample at once instead of leaving that to the unmounting of the sheet.
    clip.pause()
    onDial(voice!.id)
  }
  // The label takes the name up to the first ' · ', so 'A · B' reads 'A'. The progress bar needs a
  // positive duration because it divides by it: 2 of 8 seconds gives a scale of 0.25.
  return (
    <div className={styles.actions}>
      <Button size="tall" icon={isPlaying ? 'stop' : 'play'} disabled={!voice} onClick={listen}>
        <span className={styles.listen}>
          {tr(isPlaying ? '停止' : '试听')} {voice?.name.split(' · ', 1)}
        </span>
        {isPlaying && duration > 0 && (
          <span
            className={styles.progress}
            style={{ scale: `${position / duration} 1` }}
            aria-hidden="true"
          />
        )}
      </Button>
      <Button kind="primary" size="tall" icon={video ? 'video' : 'phone'} disabled={!voice} onClick={dial}>
        {tr(video ? '拨打视频' : '拨打语音')}
      </Button>
    </div>
  )
}
