import { useContext } from 'react'
import styles from './FloorGrip.module.css'
import { MiniAppFloorGestureContext } from './floorContext.ts'

/** Where it is drawn the open floor can be pushed up: by it, or from the end of what scrolls beside it. */
export const FloorGrip = () => <div className={styles.grip} data-floor-grip aria-hidden="true" />

/** A `ref` for what lies on the floor's lower edge as long as the floor is only pulled. */
export const useFloorRest = () => useContext(MiniAppFloorGestureContext)?.restOnEdge
