/** What the encodings are called in which old programs wrote texts: by their numbers in Windows. */
const names: Readonly<Record<number, string>> = {
  874: 'windows-874',
  932: 'shift_jis',
  936: 'gb18030',
  949: 'euc-kr',
  950: 'big5',
  1200: 'utf-16le',
  10000: 'macintosh',
  65001: 'utf-8',
}
const decoders = new Map<string, TextDecoder>()

function decode(page: number, bytes: ArrayLike<number>): string {
  const name = names[page] ?? (page >= 1250 && page <= 1258 ? `windows-${page}` : 'windows-1252')
  const decoder = decoders.get(name) ?? new TextDecoder(name, { ignoreBOM: true })
  decoders.set(name, decoder)
  return decoder.decode(new Uint8Array(bytes))
}

/** In the form that the reader of workbooks asks for. */
export const codePages = { utils: { decode } }
