/*
 * Draws the kit page into `root` once the texts are ready, with theme styles imported first.
 */
import '../theme/themes.css'
import '../theme/scales.css'
import '../theme/base.css'
import { createRoot } from 'react-dom/client'
import { textsReady } from '#i18n/locale.ts'
import { KitPage } from './KitPage.tsx'

await textsReady()
createRoot(document.getElementById('root')!).render(<KitPage />)
