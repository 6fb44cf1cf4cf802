/*
 * Draws a group's face as tiles with letters until groupMosaics has a picture for the
 * conversation. The marker sums up faces, etags, version and theme; when it changes, an effect
 * asks for a new picture. The store then tells the component, which swaps the tiles for the image.
 * An older picture stays until its successor is ready.
 */
import { type CSSProperties, useEffect, useSyncExternalStore } from 'react'
import { listen } from '#shared/events.ts'
import { useTheme } from '#ui/theme/themes.ts'
import { avatarEtagsOf } from '../avatars.ts'
import type { FaceSource } from '../FaceCache.ts'
import styles from './GroupAvatar.module.css'
import { groupMosaics } from './GroupMosaics.ts'
import { colorsOf, type GroupFace, letterOf } from './groupFaces.ts'
import { mosaicMarker } from './mosaicMarker.ts'
import { mosaicTiles, mostFaces } from './placement.ts'

/**
 * Kept outside the component, as a new function at each render would make React subscribe anew.
 */
const onFaceChanged = (redraw: () => void) => listen('tovra:avatar-changed', redraw)

interface Props {
  ctl: FaceSource
  conv: string
  /** Its first members. */
  faces: readonly GroupFace[]
  /** Changes when the relay has other faces for the group. */
  facesVer?: string | number
  size?: number
}

/** The face of a group: its members' letters at once, then their pictures. */
export function GroupAvatar({ ctl, conv, faces: all, facesVer = '', size = 48 }: Props) {
  const [theme] = useTheme()
  const faces = all.slice(0, mostFaces)
  // A string, because React compares snapshots by identity and a new array each time would never
  // count as unchanged.
  const etags = useSyncExternalStore(onFaceChanged, () =>
    JSON.stringify(avatarEtagsOf(faces.map(({ account }) => account))),
  )
  const marker = mosaicMarker(faces, [facesVer, etags, theme])
  const picture = useSyncExternalStore(groupMosaics.subscribe, () => groupMosaics.groupAvatarFor(conv))
  // The marker stands in for faces and theme: faces is a new array at each render and would
  // restart the effect.
  useEffect(() => {
    if (faces.length === 0) return
    const colors = () => ({ ...groundColors(), of: (face: GroupFace) => colorsOf(face, theme) })
    const prepare = () => void groupMosaics.prepare(ctl, { conv, marker, faces, colors })
    prepare()
    // After an outage this tries again; a picture that is already whole is kept.
    return ctl.onLinkRestored(prepare)
  }, [ctl, conv, marker])

  return (
    <span className={styles.group} style={{ width: size, height: size }} aria-hidden="true">
      {picture && faces.length > 0 ? (
        // biome-ignore lint/plugin: the app has drawn it.
        <img className={styles.picture} src={picture} alt="" decoding="async" draggable={false} />
      ) : (
        mosaicTiles(faces.length, size).map((tile, index) => {
          const face = faces[index]!
          return (
            <span
              key={face.account}
              className={styles.letter}
              style={{ ...placed(tile), ...colorsOf(face, theme) }}
            >
              {letterOf(face).toUpperCase()}
            </span>
          )
        })
      )}
    </span>
  )
}

const placed = ({ side, x, y }: { side: number; x: number; y: number }): CSSProperties => ({
  left: x,
  top: y,
  width: side,
  height: side,
  fontSize: Math.round(side / 2),
})

/**
 * A property that isn't set reads as an empty text, hence the fallbacks.
 */
function groundColors() {
  const style = getComputedStyle(document.documentElement)
  return {
    ground: style.getPropertyValue('--bg').trim() || '#ffffff',
    gutter: style.getPropertyValue('--border').trim() || 'rgba(0, 0, 0, 0.08)',
  }
}
