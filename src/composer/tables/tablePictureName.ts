/**
 * Month and day are those of UTC: 2024-03-05 gives "表格-03-05.png".
 */
export const tablePictureName = () => `表格-${new Date().toISOString().slice(5, 10)}.png`
