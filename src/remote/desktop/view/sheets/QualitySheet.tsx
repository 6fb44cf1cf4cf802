/*
 * Lets one choose the quality of the picture and the limit of its frame rate, and shows beside
 * them the size and the rate that really arrive. Both choices go to the desktop and come back
 * through its snapshot. Qualities need a connection; frame rates also need a computer that
 * supports switching them.
 */
import { Segments } from '#ui/kit/Segments.tsx'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../../remoteTr.ts'
import { remoteDesktopFrameRates, remoteDesktopQualities } from '../../protocol/remoteDesktop.ts'
import type { OpenDesktop } from '../OpenDesktop.ts'
import { ChoiceCard } from './ChoiceCard.tsx'
import { pictureSizeText, qualityTexts, receivedText } from './pictureTexts.ts'
import { SceneSheet } from './SceneSheet.tsx'
import styles from './sheets.module.css'

export function QualitySheet({ desktop }: { desktop: OpenDesktop }) {
  const tr = useRemoteTr()
  // The title's second line takes the video's own size if there is one, else the captured size.
  const { snapshot, videoSize } = useStore(desktop)
  // frameRate is the limit that was chosen, receivedFrameRate what arrives, which may be lower or
  // not yet known.
  const { phase, supportsFrameRateSwitch, frameRate, receivedFrameRate } = snapshot
  const isConnected = phase === 'connected'
  return (
    <SceneSheet
      broad
      title={tr('画质')}
      subtitle={pictureSizeText(tr, videoSize ?? snapshot.capture)}
      onClose={desktop.closeSheet}
    >
      <div className={styles.choices}>
        {remoteDesktopQualities.map((quality) => (
          <ChoiceCard
            key={quality}
            title={tr(qualityTexts[quality].label)}
            note={tr(qualityTexts[quality].note)}
            chosen={quality === snapshot.quality}
            disabled={!isConnected}
            onChoose={() => desktop.chooseQuality(quality)}
          />
        ))}
      </div>
      <p className={styles.hint}>{tr('原画保留原始分辨率，视频传输仍有压缩。')}</p>
      <div className={styles.heading}>
        <h3>{tr('帧率上限')}</h3>
        <span>{receivedText(tr, receivedFrameRate)}</span>
      </div>
      <Segments
        label={tr('帧率上限')}
        options={remoteDesktopFrameRates.map((rate) => ({
          value: String(rate),
          label: `${rate} fps`,
          disabled: !isConnected || !supportsFrameRateSwitch,
        }))}
        value={String(frameRate)}
        onChange={(chosen) => {
          // Segments deals in strings, so "60" is looked up among the known rates to get the
          // number 60 back with its type. A string that matches none of them does nothing.
          const rate = remoteDesktopFrameRates.find((known) => String(known) === chosen)
          // A press on the rate that already shows doesn't come through here but through onAgain,
          // which sends the same rate once more.
          if (rate) desktop.chooseFrameRate(rate)
        }}
        // Nobody may know what became of the last choice.
        onAgain={() => desktop.chooseFrameRate(frameRate)}
      />
      <p className={styles.hint}>
        {supportsFrameRateSwitch
          ? tr('实际帧率随画面变化、设备和网络调整，高帧率更耗电和流量。')
          : tr('被控电脑版本暂不支持切换帧率，请更新电脑端后重试。')}
      </p>
    </SceneSheet>
  )
}
