import { createContext } from 'react'
import type { ViewerGestures } from '../gestures/ViewerGestures.ts'
import type { Size } from '../gestures/zoom.ts'

/** What a picture needs of the viewer that shows it. */
export interface Stage {
  size: Size
  gestures: ViewerGestures
}

export const StageContext = createContext<Stage | undefined>(undefined)
