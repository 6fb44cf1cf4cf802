import { isLinkDownError } from '#relay/errors.ts'
import { renameSession } from '#shared/hosts/sessionTitles.ts'

type Command = (method: string, params: object) => Promise<unknown>

const failures = {
  offline: '那台电脑不在线，连上后再改名',
  'old-host': '对方电脑版本太旧，升级后才能改名',
  'invalid-reply': '那台电脑回了一份看不懂的改名结果',
} as const

/** Renames a session on its computer; the answer is the title that it keeps. */
export async function renameHostSession(
  command: Command,
  host: { version?: string; online?: boolean },
  sessionId: string,
  title: string,
): Promise<string> {
  const rename = () => command('sessions.rename', { sessionId, title })
  const outcome = await renameSession({
    ...host,
    capabilities: () => command('system.info', {}),
    // The answer may have got lost on a breaking line; to give the same name twice does no harm.
    send: () => rename().catch((error) => (isLinkDownError(error) ? rename() : Promise.reject(error))),
  })
  if (outcome.kind !== 'renamed') throw new Error(failures[outcome.kind])
  return outcome.title
}
