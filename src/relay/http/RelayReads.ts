/*
 * Reads usage, app versions and the skill list from the relay. The public methods all go through
 * #read, which takes the relay's address and token, asks within a time limit, and turns a refused,
 * failed or late request into undefined. The callers check the shape of what comes back and answer
 * null, or an empty list for skills, so a screen has no error to handle. Download links are then
 * rewritten to point at the relay that was asked.
 */
import type { Clock } from '#platform/clock.ts'
import { isUsageReport, type UsageReport } from '#shared/models/usage.ts'
import { nextTask } from '#shared/nextTask.ts'
import { isRecord } from '#shared/records.ts'
import type { ControllerLink, HttpAuth } from '../link.ts'
import { timedRequest } from './timedRequest.ts'

type Fields = Record<string, unknown>

/** The newest build of this app. */
export type AppVersionInfo = Fields & {
  version?: string
  force?: boolean
  url?: string
  homepage?: string
}

export type AppVersions = Partial<Record<string, { version?: string }>>

const readTimeoutMs = 15_000

/** What the relay tells on request; an answer that can't be had is none. */
export class RelayReads {
  constructor(
    private readonly link: Pick<ControllerLink, 'httpAuth'>,
    private readonly adapters: { clock: Clock; fetch: typeof fetch },
  ) {}

  /** The credits spent; with `daily` day by day for this year. */
  async fetchUsage({
    daily,
    signal,
  }: {
    daily?: boolean
    signal?: AbortSignal
  } = {}): Promise<UsageReport | null> {
    const path = `/account/usage${daily ? '?daily=1&year=current' : ''}`
    const report = await this.#read(path, (auth) => ({ ...authorized(auth), cache: 'no-store' }), signal)
    return isUsageReport(report) ? report : null
  }

  async checkAppUpdate(): Promise<AppVersionInfo | null> {
    // Taken before the wait: #read reads the auth in the same synchronous step, so the link is
    // rewritten to the relay that answered even if the connection changes meanwhile.
    const base = this.link.httpAuth()?.base
    const info = await this.#read('/app/version?platform=android')
    if (!isRecord(info) || base === undefined) return null
    const { url } = info
    // The path moves and the query is dropped: /download/app.apk?x=1 on another host becomes base
    // + /download/app.apk.
    return typeof url === 'string' && url.includes('/download/')
      ? { ...info, url: moved(url, (link) => base + link.pathname) }
      : info
  }

  /** The newest desktop versions by platform. */
  async fetchAppVersions(): Promise<AppVersions | null> {
    const reply = await this.#read('/app/versions')
    return isRecord(reply) && isRecord(reply.platforms) ? (reply.platforms as AppVersions) : null
  }

  async fetchSkillStore(): Promise<Fields[]> {
    const base = this.link.httpAuth()?.base
    // A redirect makes fetch reject, which #read turns into undefined, so the list comes out
    // empty.
    const reply = await this.#read('/app/skills', (auth) => ({ ...authorized(auth), redirect: 'error' }))
    const skills = isRecord(reply) && Array.isArray(reply.skills) ? reply.skills.filter(isRecord) : []
    return skills.map((skill) => {
      const { url } = skill
      if (typeof url !== 'string') return skill
      // Exactly one segment may follow /download/skill/: skill/a?v=2 moves with its query, while
      // skill/a/b keeps its own host.
      const isPackage = ({ pathname }: URL) => /^\/download\/skill\/[^/]+$/.test(pathname)
      return {
        ...skill,
        url: moved(url, (link) => (isPackage(link) ? base + link.pathname + link.search : url)),
      }
    })
  }

  /** The reply's JSON, or undefined. */
  async #read(
    path: string,
    options?: (auth: HttpAuth) => RequestInit,
    cancelled?: AbortSignal,
  ): Promise<unknown> {
    const auth = this.link.httpAuth()
    if (!auth) return undefined
    await nextTask()
    try {
      const ask = async (signal: AbortSignal): Promise<unknown> => {
        const reply = await this.adapters.fetch(auth.base + path, { ...options?.(auth), signal })
        return reply.ok ? await reply.json() : undefined
      }
      return await timedRequest(this.adapters.clock, readTimeoutMs, ask, cancelled)
    } catch {
      return undefined
    }
  }
}

const authorized = ({ token }: HttpAuth) => ({ headers: { authorization: `Bearer ${token}` } })

/** Downloads come from the relay in use, whatever address the link names. */
function moved(url: string, target: (link: URL) => string) {
  try {
    return target(new URL(url))
  } catch {
    // A relative link such as /download/app.apk can't be parsed without a base and stays as
    // written.
    return url
  }
}
