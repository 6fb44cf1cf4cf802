const lookBehind = /\(\?<[!=](?:\[(?:\\.|[^\]\\])*\]|\\?.)\)/g

/** A pattern of a library, without its looks behind itself where they can't be read, as in Safari before 16.4. */
export function patternOf(source: string, flags?: string) {
  try {
    return new RegExp(source, flags)
  } catch {
    return new RegExp(source.replace(lookBehind, ''), flags)
  }
}
