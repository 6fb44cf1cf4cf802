import { type ComponentProps, useState } from 'react'
import { createPortal } from 'react-dom'
import { layerAt } from '../layers/layer.ts'
import styles from './selection.module.css'

const sheetLayer = 20

/** Lies over the whole screen, above the page of the thread; only what it holds can be touched. */
export function OverThread({ thread, ...rest }: ComponentProps<'div'> & { thread: Element }) {
  const [layer] = useState(() => Math.max(sheetLayer, layerAt(thread)))
  return createPortal(<div {...rest} className={styles.overlay} style={{ zIndex: layer }} />, document.body)
}
