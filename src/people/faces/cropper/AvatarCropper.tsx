/*
 * Shows a chosen picture behind a frame, lets the user move and zoom it, and hands over the framed
 * part. A first `img` loads the file and gives its natural size, from which a `Crop` is made; only
 * then does the movable `Picture` appear. Pointer and wheel events change the `Crop`, whose state
 * is drawn through `useStore`. On confirmation `cutPicture` cuts from the first `img`, using what
 * `crop.cut()` returns.
 */
import {
  type PointerEvent,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useTr } from '#i18n/locale.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { Button } from '#ui/kit/Button.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { usableWidth, useWindowSize } from '#ui/theme/safeArea.ts'
import { useStore } from '#ui/useStore.ts'
import styles from './AvatarCropper.module.css'
import { Crop } from './Crop.ts'
import { cutPicture } from './cutPicture.ts'

const widestFrame = 440
const buttonsHeight = 80
/**
 * Turns wheel distance into a factor: a `deltaY` of 100 gives exp(-0.2), about 0.82, and -100
 * gives about 1.22. Being exponential, equal turns there and back cancel out.
 */
const wheelZoom = 0.002

interface Props {
  file: Blob
  /** Gets the chosen part as a JPEG. The page waits for it, and stays for another try unless it is taken away. */
  onDone: (picture: Blob) => void | Promise<void>
  onCancel: () => void
  /** Of width to height. */
  aspect?: number
  /** In pixels. */
  outWidth?: number
}

/** Lets the user choose the part of a picture that a face shows. */
export const AvatarCropper = (props: Props) => (
  <OverPage>
    <Page {...props} />
  </OverPage>
)

function Page({ file, onDone, onCancel, aspect = 1, outWidth = 256 }: Props) {
  const tr = useTr()
  const [crop, setCrop] = useState<Crop>()
  const [busy, setBusy] = useState(false)
  const page = useRef<HTMLDivElement>(null)
  const image = useRef<HTMLImageElement>(null)
  const { height: windowHeight, width: windowWidth, insets } = useWindowSize()
  const heightLeft = windowHeight - insets.top - insets.bottom - buttonsHeight
  // The height limits the width too, by way of the aspect. In a window 400 high without insets 320
  // remain, so a square frame is at most 320 wide; with an aspect of 2 the height would allow 640,
  // and the limit of 440 applies.
  const width = Math.min(usableWidth(windowWidth, insets), widestFrame, heightLeft * aspect)
  const frame = { width, height: width / aspect }
  const [error, setError] = useState('')
  const [url, setUrl] = useState<string>()
  // What is on its way can't be called back.
  const cancel = () => {
    // Ignored while the picture is being cut or handed over.
    if (!busy) onCancel()
  }
  useDialog(page, cancel)
  useEffect(() => {
    const made = URL.createObjectURL(file)
    setUrl(made)
    // Frees the object URL when another file comes or the page goes; otherwise the browser would
    // hold on to the picture.
    return () => URL.revokeObjectURL(made)
  }, [file])

  // A layout effect, so the crop knows the new frame before the browser paints, for instance after
  // the window was turned. It depends on the numbers because `frame` is a new object on every
  // render.
  useLayoutEffect(() => crop?.resize({ width, height: width / aspect }), [crop, width, aspect])

  const finish = async () => {
    if (!crop || !image.current) return
    setBusy(true)
    // A failure to cut becomes `undefined`, which shows the message below and leaves the page open
    // for another try.
    const picture = await cutPicture(image.current, crop.cut(), outWidth).catch(() => undefined)
    // Waiting here keeps the buttons disabled until the receiver has finished, for example with an
    // upload.
    if (picture) await onDone(picture)
    else setError(tr('图片编码失败'))
    setBusy(false)
  }
  return (
    <div
      ref={page}
      role="dialog"
      aria-modal="true"
      aria-label={tr('更换头像')}
      tabIndex={-1}
      className={styles.page}
    >
      <div className={styles.stage}>
        <div className={styles.frame} style={frame}>
          {/* biome-ignore lint/plugin: the user has just chosen it. */}
          <img
            ref={image}
            key={url}
            className={styles.loading}
            src={url}
            alt=""
            onLoad={({ currentTarget: { naturalHeight, naturalWidth } }) => {
              // Without a natural size there is nothing to compute with: no crop is made, and the
              // confirming button stays disabled.
              if (naturalWidth && naturalHeight)
                setCrop(new Crop(frame, { width: naturalWidth, height: naturalHeight }))
            }}
            onError={() => setError(tr('图片格式不支持(相册里的 HEIC 等),换一张试试'))}
          />
          {crop && url && <Picture crop={crop} url={url} />}
        </div>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <div className={styles.actions}>
        <Button size="tall" disabled={busy} onClick={cancel}>
          {tr('取消')}
        </Button>
        <Button size="tall" kind="primary" disabled={!crop} busy={busy} onClick={finish}>
          {tr('确定')}
        </Button>
      </div>
    </div>
  )
}

/** The picture behind the frame, moved by one finger, two fingers or the mouse. */
function Picture({ crop, url }: { crop: Crop; url: string }) {
  const area = useRef<HTMLDivElement>(null)
  const { glides, x, y, zoom } = useStore(crop)
  const { height, width } = crop.covering
  const fromMiddle = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
    const box = area.current!.getBoundingClientRect()
    // Measured from the middle of the area, the same origin that the picture's transform has. With
    // the box at left 20 and 300 wide, a pointer at 200 gives x = 30.
    return { x: clientX - box.left - box.width / 2, y: clientY - box.top - box.height / 2 }
  }
  // An effect event sees the current `crop`, though the listener below is attached only once.
  const turned = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    crop.wheel(fromMiddle(event), Math.exp(-event.deltaY * wheelZoom))
  })
  useEffect(() => {
    const element = area.current!
    const listener = (event: WheelEvent) => turned(event)
    // Attached by hand because React registers its own wheel listeners as passive, where
    // `preventDefault` has no effect and the page could scroll or zoom along.
    element.addEventListener('wheel', listener, { passive: false })
    return () => element.removeEventListener('wheel', listener)
  }, [])
  const isShown = useContext(PaneActiveContext)
  // Returned as the cleanup, so `letGo` runs when the pane is hidden, the crop is replaced or the
  // picture goes away. React calls it as a plain function, so it must work without `this`.
  useEffect(() => (isShown ? crop.letGo : undefined), [crop, isShown])
  // Also serves `onPointerCancel`: a pointer that the system takes away must not go on counting as
  // a finger that is down.
  const up = (event: PointerEvent) => crop.up(event.pointerId, event.timeStamp)
  return (
    <div
      ref={area}
      className={styles.area}
      onPointerDown={(event) => {
        capturePointer(event)
        crop.down(event.pointerId, fromMiddle(event))
      }}
      onPointerMove={(event) => crop.move(event.pointerId, fromMiddle(event))}
      onPointerUp={up}
      onPointerCancel={up}
    >
      {/* biome-ignore lint/plugin: the same picture. */}
      <img
        className={styles.picture}
        src={url}
        alt=""
        draggable={false}
        data-glides={glides || undefined}
        style={{ width, height, transform: `translate(-50%, -50%) translate(${x}px, ${y}px) scale(${zoom})` }}
      />
    </div>
  )
}
