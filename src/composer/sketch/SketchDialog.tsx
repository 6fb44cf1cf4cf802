import { useEffect, useState } from 'react'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { inTime, systemClock } from '#platform/clock.ts'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { exportSketch } from './document/renderSketch.ts'
import type { SketchDocument } from './document/sketchDocument.ts'
import { keptSketches, SketchKeeper } from './keptSketches.ts'
import { SketchPad } from './pad/SketchPad.ts'
import { SketchScreen } from './screen/SketchScreen.tsx'
import { measureOnCanvas } from './text/measureOnCanvas.ts'

interface Props {
  /** Under this name an unfinished drawing outlives the app. It begins with the account and "|". */
  draftKey: string
  /** Takes the picture and closes the pad. What it throws is told, and the drawing stays. */
  onConfirm: (image: ImagePayload) => Promise<void>
  onClose: () => void
}

const loadingMs = 1000

/** A sheet of paper on the whole screen, for drawing and writing something to send. */
export function SketchDialog({ draftKey, onConfirm, onClose }: Props) {
  const [open, setOpen] = useState<{ pad: SketchPad; keeper: SketchKeeper }>()
  useEffect(() => {
    let isWanted = true
    let stop = () => {}
    const show = (kept?: SketchDocument) => {
      stop()
      const pad = new SketchPad(kept, measureOnCanvas)
      const keeper = new SketchKeeper(pad, draftKey)
      stop = keeper.start()
      setOpen({ pad, keeper })
      return pad
    }
    const begin = async () => {
      const search = keptSketches.get(draftKey)
      const kept = await inTime(systemClock, loadingMs, search, undefined)
      if (!isWanted) return
      const pad = show(kept)
      const untouched = pad.snapshot()
      const late = await search
      if (late !== kept && isWanted && pad.snapshot() === untouched) show(late)
    }
    void begin()
    return () => {
      isWanted = false
      stop()
    }
  }, [draftKey])
  if (!open) return null

  const { pad, keeper } = open
  const confirm = () =>
    pad.confirm(async (drawing) => {
      await onConfirm(exportSketch(document.createElement('canvas'), drawing))
      keeper.forget()
    })
  const discard = () => {
    // Behind an empty paper there may be a drawing that hasn't been found yet.
    if (pad.hasContent) keeper.forget()
    onClose()
  }
  return (
    <OverPage>
      <SketchScreen pad={pad} onConfirm={() => void confirm()} onDiscard={discard} />
    </OverPage>
  )
}
