export const tablePictureName = (now = new Date()) => `表格-${now.toISOString().slice(5, 10)}.png`
