/*
 * Signs in while the module loads, so its importers share one controller and one line, and show
 * draws screens that can be closed into a box 844 pixels high.
 */
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Opened, Over } from '#ui/layers/Over.tsx'
import type { Draw } from './testRooms.tsx'
import { signInHere } from './testScreenPhone.ts'

setLocale('zh')
export const here = await signInHere()
export const { line } = here

/** Draws a screen as large as a phone. */
export const show = (draw: Draw) =>
  render(
    <div style={{ position: 'relative', display: 'flex', flexDirection: 'column', height: 844 }}>
      <Opened over={new Over(true)}>{(_, close) => draw(close)}</Opened>
    </div>,
  )
