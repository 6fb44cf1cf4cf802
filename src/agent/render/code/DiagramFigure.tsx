/*
 * Draws the source of a diagram as a picture in the colours of the present theme, with a button
 * that opens it larger. Pictures come from a store shared by name, so figures with the same theme
 * and source share one drawing. A figure takes the drawing in an effect and leaves it on cleanup;
 * until the picture is there, or when drawing fails, a status line and the fallback stand in its
 * place.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { Icon } from '#ui/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { currentThemeColors, useTheme } from '#ui/theme/themes.ts'
import { DiagramDialog } from './DiagramDialog.tsx'
import styles from './diagram.module.css'
import { leavePicture, pictureOf, takePicture } from './diagramPictures.ts'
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
  // Serves as React key and as name in the store. A new theme or source thus mounts a new Diagram,
  // whose state can't hold the old picture.
  const name = `${theme} ${props.source}`
  return <Diagram key={name} name={name} {...props} />
}

function Diagram({ name, source, labels, fallback }: Props & { name: string }) {
  // A picture that is already stored shows in the first render, without a flash of the spinner.
  const [picture, setPicture] = useState<RenderedDiagram | 'failed' | undefined>(() => pictureOf(name))
  const [isOpen, setIsOpen] = useState(false)

  useEffect(() => {
    // A promise can't be called off, so this keeps a late result from being set after cleanup.
    let isCurrent = true
    const drawing = takePicture(name, () => drawInTheme(source))
    drawing.result.then(
      (drawn) => isCurrent && setPicture(drawn),
      () => isCurrent && setPicture('failed'),
    )
    // Each take needs its leave: the store counts figures and revokes the picture's URL some time
    // after the last has gone.
    return () => {
      isCurrent = false
      leavePicture(drawing)
    }
  }, [name, source])

  // Undefined means still drawing and gets the spinner; 'failed' gets the text alone.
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
  const { url, width } = picture
  return (
    <figure className={styles.figure}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has to reach what scrolls */}
      <section className={styles.picture} aria-label={labels.diagram} tabIndex={0}>
        <img src={url} width={Math.ceil(width)} alt={labels.diagram} draggable={false} />
      </section>
      <button
        type="button"
        className={styles.expand}
        title={labels.expand}
        aria-label={labels.expand}
        onClick={() => setIsOpen(true)}
      >
        <Icon name="search" size={18} full />
      </button>
      {isOpen && <DiagramDialog picture={picture} labels={labels} onClose={() => setIsOpen(false)} />}
    </figure>
  )
}

function drawInTheme(source: string) {
  // Read when drawing begins, not when the module loads, so that the colours fit the theme in the
  // name.
  const { accent, background, border, surface, text, textDim } = currentThemeColors()
  return renderDiagram(source, {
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
