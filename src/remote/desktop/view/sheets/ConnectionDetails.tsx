/*
 * A fold-out line with the state of the connection, read from the desktop's store. Closed, it
 * tells the latency and the route; opened, also the relay node, the picture's size and the frame
 * rate received.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../../remoteTr.ts'
import type { OpenDesktop } from '../OpenDesktop.ts'
import { pictureSizeText, receivedText, routeTexts } from './pictureTexts.ts'
import styles from './sheets.module.css'

export function ConnectionDetails({ desktop }: { desktop: OpenDesktop }) {
  const tr = useRemoteTr()
  // The size of the video goes before the captured one, which fills in while videoSize is
  // undefined.
  const { snapshot, videoSize } = useStore(desktop)
  const { latency, route, relayNode, receivedFrameRate, capture } = snapshot
  // Stands alone until a latency is known, and then follows it, as in "20 ms · 设备直连". It also
  // takes the place of a relay node that isn't there.
  const routeText = tr(routeTexts[route])
  return (
    <details className={styles.details}>
      <summary>
        <Icon name="chevronRight" size={14} />
        {tr('连接信息')}
        <span>{latency === undefined ? routeText : `${latency} ms · ${routeText}`}</span>
      </summary>
      <p>{relayNode ?? routeText}</p>
      <p>{pictureSizeText(tr, videoSize ?? capture)}</p>
      <p>{receivedText(tr, receivedFrameRate)}</p>
    </details>
  )
}
