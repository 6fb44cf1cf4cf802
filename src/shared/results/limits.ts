/** In code points. */
export const resultTextMaxChars = 20_000
export const resultTitleMaxChars = 160
export const workbenchAskMaxChars = 2000

/** In UTF-16 units, as an input field counts. */
export const workbenchSpaceNameMax = 40

/** Images on one message to the workbench assistant. */
export const workbenchAskMaxImages = 4
