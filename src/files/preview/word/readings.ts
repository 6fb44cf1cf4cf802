/** Unicode has signs around letters that have a reading above them, such as Chinese with pinyin. */
const readings = /\ufff9([^\ufff9-\ufffb]*)\ufffa([^\ufff9-\ufffb]*)\ufffb/

export const withReading = (letters: string, reading: string) => `\ufff9${letters}\ufffa${reading}\ufffb`

/** A text in turns of three: what has no reading, letters that have one, and that. */
export const splitReadings = (text: string) => text.split(readings)
