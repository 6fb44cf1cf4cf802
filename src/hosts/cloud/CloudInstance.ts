import { tr } from '#i18n/locale.ts'
import { CloudHttpError } from '#relay/cloud/wire.ts'
import type { CloudWorkspace } from '#relay/cloud/workspaces.ts'
import { errorMessage } from '#relay/errors.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { type AccountResult, accountKeyOf, accountRequest } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { emit } from '#shared/events.ts'
import { type CloudIdentity, cloudUpstreamErrors } from '#shared/hosts/cloudIdentity.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { type KeyedRequest, type OnceOnly, requestKeys } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { advanceRestart, type CloudRestartView, isRestarting } from './CloudRestartView.ts'
import { type CloudConfig, cloudClaimErrorText, cloudRestartErrorText } from './cloudTexts.ts'
import { LastCloud } from './LastCloud.ts'

const timeoutMs = 12_000
const changingMs = 2000
const restingMs = 20_000

type Work = 'claim' | 'delete' | 'restart'

interface View {
  workspace?: CloudWorkspace
  /** Whose conversation this phone has a copy of, to be read while it can't be talked to. */
  last?: CloudIdentity
  config?: CloudConfig
  /** The relay has been asked, with or without success. */
  isLoaded: boolean
  /** Why it couldn't be asked last. */
  connectionError?: string
  /** What is being done with it. */
  work?: Work
  /** Why that failed. */
  workError?: string
  restart?: CloudRestartView
  /** It came back as another generation by itself: an answer may have been lost. */
  hasReturned?: boolean
}

const codeOf = ({ code, error }: { code: string; error: string }) =>
  /CLOUD_[A-Z_]+/.exec(`${code} ${error}`)?.[0]

/** A refusal that says why is an answer, whatever its status. */
function isUnanswered(reply: AccountResult) {
  const code = reply.ok ? undefined : codeOf(reply)
  return code ? cloudUpstreamErrors.includes(code) : isUncertain(reply)
}

/** Differs once something has become of the assistant. */
const stateKey = (workspace: CloudWorkspace | undefined) =>
  workspace && `${workspace.workspaceId} ${workspace.generation} ${workspace.state}`

/** While it holds, the phone looks again and again. */
const isChanging = (workspace: CloudWorkspace | undefined) =>
  workspace !== undefined && !workspace.halted && workspace.state !== 'ready'

/** The one assistant that an account may have in the cloud: looked at while somebody wants to know of it. */
export class CloudInstance extends Store<View> {
  #cloudCheckSeq = 0
  /** How many deleted ones the relay lists: a claim before the last of them is a thing of the past. */
  #former = 0
  #polling: VisiblePolling | undefined

  constructor(
    private readonly ctl: MultiNodeController,
    private readonly keys = requestKeys,
    private readonly last = new LastCloud(ctl),
  ) {
    super({ isLoaded: false })
  }

  protected override whileHeard() {
    const polling = new VisiblePolling(this.look, changingMs)
    this.#polling = polling
    polling.start()
    return () => polling.stop()
  }

  #ask = (method: string, path: string, body?: object) =>
    accountRequest(this.ctl, method, path, body, { timeoutMs })

  /** Asks the relay how it stands. */
  look = async () => {
    const look = ++this.#cloudCheckSeq
    const isSame = sameSignIn(this.ctl)
    const [config, error] = await Promise.all([
      this.snapshot().workspace ? undefined : this.#ask('GET', '/cloud/config'),
      this.ctl.cloud.look().then(
        () => undefined,
        (error: unknown) => error,
      ),
    ])
    if (!isSame()) return
    if (config?.ok) {
      const { claimsEnabled, claimStatus } = config.body
      this.change({
        config: { claimsEnabled: claimsEnabled === true, claimStatus: String(claimStatus ?? '') },
      })
    }
    if (error) this.#refused(error)
    else if (this.ctl.cloud.workspaces) this.#take(this.ctl.cloud.workspaces, look)
    const { workspace, restart, work } = this.snapshot()
    const isBusy = isChanging(workspace) || isRestarting(restart) || work !== undefined
    this.#polling?.setInterval(isBusy ? changingMs : restingMs)
  }

  #refused(error: unknown) {
    const { status, reason } =
      error instanceof CloudHttpError ? error : { status: 0, reason: tr(errorMessage(error)) }
    const connectionError =
      tr('连接失败，保留当前对话，稍后自动重连。') +
      // A 401 is about the session, which the app renews by itself: the assistant is still there.
      (status === 401 ? '' : ` ${reason}`)
    const isDenied = status === 403
    if (isDenied) this.last.forget()
    this.change({
      isLoaded: true,
      connectionError,
      last: this.last.read(),
      ...(isDenied && { workspace: undefined, config: undefined }),
    })
  }

  #take(workspaces: readonly CloudWorkspace[], look: number) {
    const workspace = workspaces.find(({ state }) => state !== 'deleted')
    this.#former = workspaces.filter(({ state }) => state === 'deleted').length
    const { workspace: before, restart } = this.snapshot()
    const isSame = before !== undefined && before.workspaceId === workspace?.workspaceId
    // An answer that was under way for long.
    if (isSame && workspace!.generation < before.generation) return
    // What was asked for is there, whatever became of the answer.
    if (workspace && !before) void this.keys.forget(this.#once('claim'))
    const isRenewed = isSame && workspace!.generation > before.generation
    const hasChanged = stateKey(workspace) !== stateKey(before)
    const next = restart && advanceRestart(restart, workspace, look)
    if (next && next.phase !== 'uncertain' && restart?.phase === 'uncertain')
      void this.keys.forget(this.#once('restart', next.workspaceId))
    this.change({
      workspace,
      last: this.last.follow(workspace),
      isLoaded: true,
      connectionError: undefined,
      restart: next,
      ...(isRenewed && !restart && { hasReturned: true }),
      ...(hasChanged && { workError: undefined }),
    })
    if (hasChanged) emit('tovra:cloud-directory-changed')
  }

  /** A lost answer or a second tap mustn't do anything twice. */
  #once = (work: Work, workspaceId = ''): OnceOnly => [accountKeyOf(this.ctl), 'cloud', work, workspaceId]

  async #order(path: string, { key, settle }: KeyedRequest, body: object = {}) {
    const reply = await this.#ask('POST', path, { ...body, requestKey: key })
    if (!isUnanswered(reply)) settle()
    return reply
  }

  /** One thing at a time; afterwards the relay is asked how it stands. */
  async #do(work: Work, action: () => Promise<string | undefined>) {
    if (this.snapshot().work) return
    const isSame = sameSignIn(this.ctl)
    this.change({ work, workError: undefined })
    // What was done without an answer shows in the look that follows, or in a later one.
    this.change({ workError: await action() })
    if (isSame()) await this.look()
    this.change({ work: undefined })
  }

  claim = () =>
    this.#do('claim', async () => {
      const reply = await this.#order(
        '/cloud/claim',
        await this.keys.begin(this.#once('claim'), this.#former),
      )
      return reply.ok ? undefined : tr(cloudClaimErrorText(codeOf(reply), reply.error))
    })

  /** Deletes it with all that is in it. */
  unregister = () =>
    this.#do('delete', async () => {
      const { workspace } = this.snapshot()
      if (!workspace) return undefined
      const { workspaceId } = workspace
      const request = await this.keys.begin(this.#once('delete', workspaceId))
      const reply = await this.#order('/cloud/operations', request, { workspaceId, kind: 'delete' })
      return reply.ok ? undefined : tr(cloudClaimErrorText(codeOf(reply), reply.error))
    })

  restart = () =>
    this.#do('restart', async () => {
      const { workspace } = this.snapshot()
      if (!workspace) return undefined
      const { workspaceId, generation: baseline } = workspace
      const asked: CloudRestartView = { workspaceId, baseline, phase: 'sending', since: this.#cloudCheckSeq }
      this.change({ restart: asked, hasReturned: false })
      const request = await this.keys.begin(this.#once('restart', workspaceId), baseline)
      const reply = await this.#order('/cloud/operations', request, { workspaceId, kind: 'restart' })
      this.change({ restart: restartAfter(asked, reply) })
      return undefined
    })

  dismissRestart = () => {
    if (!isRestarting(this.snapshot().restart)) this.change({ restart: undefined, hasReturned: false })
  }
}

function restartAfter(asked: CloudRestartView, reply: AccountResult): CloudRestartView {
  if (reply.ok) {
    const { generation } = reply.body
    return {
      ...asked,
      phase: 'running',
      ...(Number.isSafeInteger(generation) && { target: Number(generation) }),
    }
  }
  const code = codeOf(reply)
  if (code === 'CLOUD_RESTART_IN_PROGRESS') return { ...asked, phase: 'running' }
  if (!code || cloudUpstreamErrors.includes(code)) return { ...asked, phase: 'uncertain' }
  return { ...asked, phase: 'failed', message: cloudRestartErrorText(code, tr) }
}

/** Whether the assistant in the cloud is still the user's, although it can't be talked to at the moment. */
export function isCloudKept(ctl: MultiNodeController, device: string) {
  const { listed } = ctl.cloud
  return listed ? listed.has(device) : cloudInstanceFor(ctl).snapshot().last?.hostDeviceId === device
}

export const cloudInstanceFor = perSignIn((ctl: MultiNodeController) => new CloudInstance(ctl))
