import { createContext, useContext } from 'react'
import type { MediaPicker } from './MediaPicker.ts'

/** The picker around a part of its screen. */
export const PickerContext = createContext<MediaPicker | undefined>(undefined)

export const usePicker = () => useContext(PickerContext)!
