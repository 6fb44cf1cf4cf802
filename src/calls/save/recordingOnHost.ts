import { isRecord } from '#shared/records.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { saveErrorText } from './callSaveErrors.ts'

const statTimeoutMs = 20_000
/** A computer gives a file whose name is taken a number. */
const highestNumber = 20

export const isMissingFile = (error: unknown) =>
  /ENOENT|no such file or directory/i.test(saveErrorText(error))

const isNoFile = (error: unknown) => saveErrorText(error).includes('不是文件')

function joined(dir: string, name: string) {
  const separator = dir.includes('\\') && !dir.includes('/') ? '\\' : '/'
  return withoutEnding(dir, '/\\') + separator + name
}

/** Where the computer gathers the pieces of an upload. */
export const partPathOf = ({ hostDir = '', transferId, wavName }: CallSaveEntry) =>
  joined(hostDir, `.${wavName}.${transferId}.part`)

/** Fails with the computer's own words, also when there is no such file. */
export async function sizeOnHost(effects: CallSaveEffects, path: string): Promise<number> {
  const reply = await effects.command('fs.stat', { path }, statTimeoutMs)
  return isRecord(reply) && typeof reply.size === 'number' ? reply.size : 0
}

/** Looks for the finished recording under each name that the computer may have given it. */
export async function findLandedRecording(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  totalBytes: number,
): Promise<string | undefined> {
  const { hostDir = '', wavName } = entry
  const dot = wavName.lastIndexOf('.')
  const [base, extension] = dot > 0 ? [wavName.slice(0, dot), wavName.slice(dot)] : [wavName, '']
  let found: string | undefined
  for (let number = 0; number <= highestNumber; number++) {
    const path = joined(hostDir, number ? `${base}-${number}${extension}` : wavName)
    try {
      if ((await sizeOnHost(effects, path)) === totalBytes) found = path
    } catch (error) {
      if (isMissingFile(error)) break
      if (!isNoFile(error)) throw error
    }
  }
  return found
}
