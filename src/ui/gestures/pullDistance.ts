/** A pull of this length, as drawn, refreshes the list. */
export const pullRefreshThreshold = 64
const longestPull = 96

/** How far the list follows a finger that has moved down by so many pixels. */
export const pullDistanceFor = (moved: number) => Math.min(moved * 0.5, longestPull)
