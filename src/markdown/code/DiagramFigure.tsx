/*
 * Has a diagram drawn in the colours of the current theme and shows the resulting image, with a
 * button that opens it in a dialog. The outer component only provides a key; the inner one starts
 * the drawing in an effect and is in one of three states: nothing yet, failed, or a picture.
 * Without a picture the fallback stands below a status line. The image lives behind an object URL
 * that the inner component owns and has to release.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { avatarPairs } from '#ui/theme/avatarColors.ts'
import { currentTheme, currentThemeColors, useTheme } from '#ui/theme/themes.ts'
import { DiagramDialog } from './DiagramDialog.tsx'
import styles from './diagram.module.css'
import { type RenderedDiagram, renderDiagram } from './renderDiagram.ts'

export interface DiagramLabels {
  diagram: string
  expand: string
  close: string
  zoom: string
  failed: string
  loading: string
}

interface Props {
  source: string
  labels: DiagramLabels
  /** Shown while there is no picture. */
  fallback: ReactNode
}

/** The picture of a diagram. Each source and each theme has its own, so a change starts anew. */
export function DiagramFigure(props: Props) {
  const [theme] = useTheme()
  // The effect below depends on the source only, so it is this key that has a diagram drawn again
  // after a change of theme. It also drops the old picture at once.
  return <Diagram key={`${theme} ${props.source}`} {...props} />
}

function Diagram({ source, labels, fallback }: Props) {
  const [picture, setPicture] = useState<RenderedDiagram | 'failed'>()
  const enlarging = useOver()

  useEffect(() => {
    // Belongs to this run of the effect alone: the cleanup sets it, and a drawing that ends later
    // sees that nobody waits for it.
    let isCurrent = true
    let url: string | undefined
    void drawInTheme(source).then(
      (drawn) => {
        // The cleanup has already run and found no URL to release, so the late picture has to be
        // released here.
        if (!isCurrent) return URL.revokeObjectURL(drawn.url)
        url = drawn.url
        setPicture(drawn)
      },
      () => isCurrent && setPicture('failed'),
    )
    // Releases a picture that was shown. The dialog uses the same URL, which therefore lasts as
    // long as this component.
    return () => {
      isCurrent = false
      if (url) URL.revokeObjectURL(url)
    }
  }, [source])

  // A refused source, such as one that is too long or of an unknown kind, rejects in renderDiagram
  // and ends here as "failed", with its code still readable.
  if (!picture || picture === 'failed') {
    return (
      <>
        <p className={styles.status} role="status">
          {!picture && <Spinner />}
          {picture ? labels.failed : labels.loading}
        </p>
        {fallback}
      </>
    )
  }
  const { url, width, height } = picture
  return (
    <figure className={styles.figure}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has to reach what scrolls */}
      <section className={styles.picture} aria-label={labels.diagram} tabIndex={0}>
        {/* biome-ignore lint/plugin: the app itself has drawn it, in the size that it has here */}
        <img
          src={url}
          width={Math.ceil(width)}
          height={Math.ceil(height)}
          alt={labels.diagram}
          draggable={false}
        />
      </section>
      <button
        type="button"
        className={styles.expand}
        title={labels.expand}
        aria-label={labels.expand}
        onClick={() => enlarging.open(true)}
      >
        <Icon name="search" size={18} full />
      </button>
      <Opened over={enlarging}>
        {(_, close) => <DiagramDialog picture={picture} labels={labels} close={close} />}
      </Opened>
    </figure>
  )
}

/**
 * Reads the colours at the moment of the call, and translates them into the theme variables of
 * Mermaid.
 */
function drawInTheme(source: string) {
  const { accent, background, border, surface, text, textDim } = currentThemeColors()
  // Any theme but the dark one takes the light pairs. Up to twelve fills become pie1 to pie12,
  // counted from 1.
  const slices = avatarPairs[currentTheme() === 'dark' ? 'dark' : 'light'].slice(0, 12)
  return renderDiagram(source, {
    ...Object.fromEntries(slices.map(([fill], at) => [`pie${at + 1}`, fill])),
    fontFamily: 'sans-serif',
    background: surface,
    mainBkg: background,
    primaryColor: background,
    primaryTextColor: text,
    primaryBorderColor: textDim,
    nodeBorder: textDim,
    clusterBkg: surface,
    clusterBorder: border,
    lineColor: textDim,
    textColor: text,
    titleColor: text,
    edgeLabelBackground: surface,
    noteBkgColor: surface,
    noteTextColor: text,
    noteBorderColor: accent,
  })
}
