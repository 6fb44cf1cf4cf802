/*
 * Draws the writing gallery as a page of its own.
 */
import { drawPage } from '#ui/kitPage/drawPage.tsx'
import { Writing } from './Writing.tsx'

await drawPage(<Writing />)
