import { errorMessage, isLinkDownError } from '../errors.ts'
import { requestLanguage } from '../http/requestLanguage.ts'
import type { ControllerLink } from '../link.ts'

/** The only mode there is; a host still has to be told and to confirm it. */
export const permissionMode = 'global-auto'

interface PermissionModeFailure {
  kind: 'old-host' | 'unreachable' | 'other'
  detail: string
}

type PermissionModeResult =
  | { status: 'applied'; mode: typeof permissionMode }
  /** Another change, or another host, came in between. */
  | { status: 'superseded' }
  | { status: 'failed'; mode: typeof permissionMode; error: PermissionModeFailure }

type PermissionLink = Pick<ControllerLink, 'changed' | 'cloudTargets' | 'command' | 'host'>

const unreachable =
  /断开|无响应|离线|尚未连接|timeout|timed out|ETIMEDOUT|ECONNREFUSED|ENOTFOUND|fetch failed/i

export function classifyPermissionModeFailure(error: unknown): PermissionModeFailure {
  const detail = errorMessage(error)
  if (/^unknown method$/i.test(detail.trim())) return { kind: 'old-host', detail }
  return { kind: isLinkDownError(error) || unreachable.test(detail) ? 'unreachable' : 'other', detail }
}

/** Sets the permission mode on hosts. Nothing is sent to the assistant of a host that didn't take it. */
export class PermissionModes {
  #permModeFailure: PermissionModeFailure | undefined
  /** Moves with every change of the mode or of the selected host. */
  #permissionModeRevision = 0
  #permissionModeConnectionEpoch = 0
  /** The latest save of each host. It stays when it has settled: a failed one blocks the host. */
  readonly #permissionModeWrites = new Map<string, Promise<void>>()

  constructor(private readonly link: PermissionLink) {}

  permissionModeError = () => this.#permModeFailure

  resetPermissionModeScope(dropWrites = false) {
    this.#permissionModeRevision++
    this.#permModeFailure = undefined
    if (!dropWrites) return
    this.#permissionModeConnectionEpoch++
    this.#permissionModeWrites.clear()
  }

  async setPermissionMode(): Promise<PermissionModeResult> {
    const { link } = this
    const { host } = link
    const revision = ++this.#permissionModeRevision
    this.#permModeFailure = undefined
    link.changed()
    const write = this.#write(host)
    if (host) this.#permissionModeWrites.set(host, write)
    const isLatest = () => revision === this.#permissionModeRevision && link.host === host
    try {
      await write
      return isLatest() ? { status: 'applied', mode: permissionMode } : { status: 'superseded' }
    } catch (error) {
      if (!isLatest()) return { status: 'superseded' }
      this.#permModeFailure = classifyPermissionModeFailure(error)
      link.changed()
      return { status: 'failed', mode: permissionMode, error: this.#permModeFailure }
    }
  }

  async #write(host: string | undefined) {
    const { link } = this
    const isSameConnection = this.#connection(host)
    await this.#permissionModeWrites.get(host ?? '')?.catch(() => {})
    if (!isSameConnection()) throw new Error('连接已变化，请重新选择权限模式')
    await link.command('permission.set', { mode: permissionMode }, undefined, host)
  }

  /** Tells later whether host and connection are still those of now. */
  #connection(host = '') {
    const epoch = this.#permissionModeConnectionEpoch
    const target = this.link.cloudTargets.get(host)
    return () => epoch === this.#permissionModeConnectionEpoch && target === this.link.cloudTargets.get(host)
  }

  /** Settles when the host has the mode; fails when its latest save failed or the connection changed. */
  async waitForPermissionModeSave(host: string) {
    const isSameConnection = this.#connection(host)
    for (;;) {
      const write = this.#permissionModeWrites.get(host)
      const isLatest = () => this.#permissionModeWrites.get(host) === write
      try {
        await write
        if (!isSameConnection()) throw new Error('连接已变化')
        if (isLatest()) return
      } catch (error) {
        if (isSameConnection() && !isLatest()) continue
        const { tr } = requestLanguage()
        const notSaved = tr('权限设置未保存，本次消息未发送。请重新选择权限模式后重试：')
        throw new Error(notSaved + tr(errorMessage(error)), { cause: error })
      }
    }
  }
}
