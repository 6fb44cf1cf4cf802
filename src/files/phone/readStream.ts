const sliceBytes = 1024 * 1024

/**
 * Hands on a reply's body in slices of at most 1 MiB and gives their total. `check` throws to stop; the reader is
 * let go on every road.
 */
export async function readStreamInChunks(
  response: Pick<Response, 'body'>,
  write: (chunk: Uint8Array<ArrayBuffer>) => unknown,
  check: () => void,
  onProgress: (bytes: number) => void,
  errorText: string,
): Promise<number> {
  const reader = response.body?.getReader()
  if (!reader) throw new Error(errorText)
  let total = 0
  try {
    for (;;) {
      check()
      const { done, value } = await reader.read()
      if (done) return total
      for (let at = 0; at < value.length; at += sliceBytes) {
        check()
        const slice = value.subarray(at, at + sliceBytes)
        await write(slice)
        total += slice.length
        onProgress(total)
      }
    }
  } catch (error) {
    await reader.cancel().catch(() => {})
    throw error
  } finally {
    reader.releaseLock()
  }
}
