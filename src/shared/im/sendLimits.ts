/** What the chat composer sends at once, at most. */
export const imMaxImagesPerSend = 99
export const imMaxFilesPerSend = 5
