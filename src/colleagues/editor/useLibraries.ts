/*
 * Reads the list of knowledge bases of one computer through its scope and hands it to a component
 * as state. An effect does the reading and runs again when the host, one of the flags or the retry
 * counter changes. Each result is stored with its host, so a list is never shown for another
 * computer.
 */
import { useEffect, useState } from 'react'
import { knowledgeBaseScope } from '#hosts/knowledge/knowledgeBaseScope.ts'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { useRetries } from '#ui/useRetries.ts'

interface Libraries {
  /**
   * Whose rows these are; the state outlives a change of the host, so it has to say so.
   */
  host: string
  /** Nothing while they are being read. */
  rows?: readonly { id: string; name: string }[]
  /**
   * Set only when a read failed and there were no earlier rows to keep; it is what switches the
   * retries on.
   */
  error?: string
}

/**
 * An entry without a usable id is dropped; one without a name goes by its id, so { id: 'a' }
 * becomes { id: 'a', name: 'a' }.
 */
const readLibrary = (value: unknown) => {
  const id = isRecord(value) && filledText(value.id)
  return id ? { id, name: filledText(value.name) ?? id } : undefined
}

/** The knowledge bases of a computer, read when they are wanted and again when it is back. */
export function useLibraries(ctl: MultiNodeController, host: string, isWanted: boolean, isThere: boolean) {
  const tr = useTr()
  const [found, setFound] = useState<Libraries>({ host })
  const [tries, setTries] = useState(0)
  // Counting up changes a dependency of the effect below, and that is what starts the next read.
  useRetries(isWanted && isThere && found.error !== undefined, () => setTries(tries + 1))
  // isThere isn't used to hold a read back, it is a dependency so that a computer coming back is
  // read afresh.
  useEffect(() => {
    if (!isWanted || !host) return
    let isOver = false
    // After the cleanup has run a reply belongs to an earlier host or try and is dropped.
    const show = (libraries: Omit<Libraries, 'host'>) => void (isOver || setFound({ host, ...libraries }))
    // Rows of the same computer stay visible during a new read; those of another one are cleared.
    setFound((last) => (last.host === host ? last : { host }))
    const read = async () => {
      try {
        const reply = await knowledgeBaseScope(ctl, host)('kb.list')
        show({ rows: readRows(isRecord(reply) ? reply.libraries : undefined, readLibrary) })
      } catch (error) {
        const failed = { host, rows: [], error: tr(errorMessage(error)) }
        // What was read before is worth more than a failure.
        if (!isOver) setFound((last) => (last.host === host && last.rows?.length ? last : failed))
      }
    }
    void read()
    return () => {
      isOver = true
    }
  }, [ctl, host, isWanted, isThere, tries])
  // Right after a change of host the effect hasn't run yet and found still holds the old computer,
  // so that one render gets an empty result instead.
  return found.host === host ? found : { host }
}
