/*
 * Draws the gallery as a page of its own.
 */
import { drawPage } from '#ui/kitPage/drawPage.tsx'
import { Gallery } from './Gallery.tsx'

await drawPage(<Gallery />)
