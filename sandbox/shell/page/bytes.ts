/**
 * Turns base64 text into bytes and a blob into base64 text, by way of `atob` and a data URL.
 */
export function fromBase64(text: string) {
  const characters = atob(text)
  const bytes = new Uint8Array(characters.length)
  for (let at = 0; at < characters.length; at++) bytes[at] = characters.charCodeAt(at)
  return bytes
}

export async function toBase64(blob: Blob) {
  const url = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
  // Of `data:text/plain;base64,QUJD` only `QUJD` is kept.
  return url.slice(url.indexOf(',') + 1)
}
