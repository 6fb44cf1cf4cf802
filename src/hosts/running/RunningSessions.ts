/*
 * Keeps a live list of the sessions at work on every computer that can be reached, for as long as
 * somebody listens. Changes in the controller are turned into targets, each a host and perhaps one
 * world; a new target gets a watcher and a reload of its own, and one that has gone is stopped.
 * Answers and notices alter the target's entry, and the whole view is then built anew from all
 * entries.
 */
import { tr } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'

/** An assistant, a colleague or a coding session that is at work. Fields that nobody here knows stay as they came. */
export interface RunningSession {
  runId: string
  sessionId: string
  world?: World
  title?: string
  /** The name of the AI colleague whose session it is. */
  colleague?: string
  /** Where it runs. */
  device: string
  hostLabel: string
  [field: string]: unknown
}

export interface RunningView {
  runs: readonly RunningSession[]
  /** Names of the computers that didn't answer. */
  unavailable: readonly string[]
  /** Not all have answered yet. */
  loading: boolean
}

type Ctl = ComputerController & Pick<MultiNodeController, 'hosts' | 'moduleHosts' | 'watchHost'>

interface Target {
  host: string
  name: string
  /** One world alone is asked for. */
  world?: World
  /** In the coding world of a cloud assistant: whose sessions it has. */
  code?: boolean
  colleagues?: boolean
  /**
   * Part of the key that a target is followed by, so a new generation on the same host is followed
   * afresh.
   */
  generation?: number
}

interface Followed extends Target {
  /**
   * Missing until the first answer or failure, which is what keeps the view loading; a failure
   * leaves an empty list.
   */
  runs?: readonly RunningSession[]
  failed?: boolean
  reload: Reload
  stop(): void
}

const answerMs = 8000

/** What is at work on the user's computers and in the cloud, all of it. */
export class RunningSessions extends Store<RunningView> {
  readonly #followed = new Map<string, Followed>()

  constructor(
    private readonly ctl: Ctl,
    private readonly onAppActive = onAppActiveChange,
  ) {
    super({ runs: [], unavailable: [], loading: true })
  }

  protected override whileHeard() {
    const stops = [
      this.ctl.changes.subscribe(this.#follow),
      this.onAppActive((isActive) => {
        // Coming back to the front asks every target again, without changing which ones are
        // followed.
        if (isActive) for (const { reload } of this.#followed.values()) void reload.refresh()
      }),
    ]
    this.#follow()
    return () => {
      for (const stop of stops) stop()
      // An empty map matches no key, so everything followed is stopped and the next listener
      // begins anew.
      this.#keepOnly(new Map())
    }
  }

  #follow = () => {
    const targets = new Map(runningTargets(this.ctl).map((target) => [JSON.stringify(target), target]))
    const isSame =
      targets.size === this.#followed.size && [...targets.keys()].every((key) => this.#followed.has(key))
    // With no targets at all, the empty sets are the same from the start. The check for loading
    // lets that case through to `#tell`, or the view would go on loading for good.
    if (isSame && !this.snapshot().loading) return
    this.#keepOnly(targets)
    for (const [key, target] of targets) if (!this.#followed.has(key)) this.#begin(key, target)
    this.#tell()
  }

  #keepOnly(targets: ReadonlyMap<string, Target>) {
    for (const [key, { stop }] of this.#followed) {
      if (targets.has(key)) continue
      this.#followed.delete(key)
      stop()
    }
  }

  #begin(key: string, target: Target) {
    const reload = new Reload(async ({ isOutdated }) => {
      const runs = await this.#ask(target)
      // A newer reading has taken over, and this late answer must not overwrite it.
      if (isOutdated()) return
      followed.runs = runs ?? []
      followed.failed = !runs
      this.#tell()
    })
    // The handler uses `followed`, which is set only further down, so an "end" notice may not
    // arrive before this call has returned.
    const unwatch = this.ctl.watchHost(target.host, {
      run: ({ kind, runId }) => {
        if (kind === 'end') {
          // Before the first answer there is no list, and it stays missing, so that the target
          // still counts as loading.
          followed.runs = followed.runs?.filter((run) => run.runId !== runId)
          this.#tell()
        }
        void reload.refresh()
      },
    })
    const stop = () => {
      unwatch()
      reload.stop()
    }
    const followed: Followed = { ...target, reload, stop }
    this.#followed.set(key, followed)
    void reload.refresh()
  }

  async #ask({ host, name, world, code, colleagues }: Target) {
    const params = world ? { world } : {}
    const reply = await computerOf(this.ctl, host, world)
      .command('agent.runningSessions', params, answerMs)
      .catch(() => undefined)
    if (!Array.isArray(reply)) return undefined
    // A target without a world takes every run. One for the coding world with `code` alone takes a
    // run without a colleague and drops Mia's; with `colleagues` alone it is the other way round.
    const isWanted = (run: Record<string, unknown>) =>
      (!world || run.world === world) && (world !== 'code' || (run.colleague ? colleagues : code))
    // Malformed entries are skipped one by one. The device and its label come after the spread, so
    // they win over fields of the same name in the reply.
    return reply.flatMap((run): RunningSession[] =>
      isRecord(run) && typeof run.runId === 'string' && typeof run.sessionId === 'string' && isWanted(run)
        ? [{ ...run, runId: run.runId, sessionId: run.sessionId, device: host, hostLabel: name }]
        : [],
    )
  }

  #tell() {
    const all = [...this.#followed.values()]
    this.change({
      runs: all.flatMap(({ runs = [] }) => runs),
      unavailable: all.flatMap(({ failed, name }) => (failed ? [name] : [])),
      loading: all.some(({ runs }) => !runs),
    })
  }
}

/** Everything that can be asked now. */
function runningTargets(ctl: Ctl): Target[] {
  const computers = ctl.hosts
    .filter(({ device, online }) => online && ctl.reachOf(device) === 'there')
    .map(({ device: host, name }) => ({ host, name: name || tr('电脑') }))
  const assistants = ctl.cloudAssistTargets.map(
    ({ hostDeviceId: host, generation }): Target => ({
      host,
      name: tr('云 Nimbra'),
      world: 'workspace',
      generation,
    }),
  )
  const modules = ctl.moduleHosts
    .filter(({ online }) => online)
    .flatMap(({ device: host, name, cloudCode, cloudColleagues, cloudGeneration: generation }): Target[] => {
      const cloud = { host, name: name || tr('云 Nimbra'), generation }
      const code = cloudCode === 1
      const colleagues = cloudColleagues === 1
      // Coding is asked for once even when sessions and colleagues are both there, and `#ask`
      // sorts them out. The workspace is left to the assistant's own target where one has the same
      // host, or its runs would be listed twice.
      return [
        ...(code || colleagues ? [{ ...cloud, world: 'code' as const, code, colleagues }] : []),
        ...(assistants.some((assistant) => assistant.host === host)
          ? []
          : [{ ...cloud, world: 'workspace' as const }]),
      ]
    })
  return [...computers, ...modules, ...assistants]
}

/** Those of whoever is signed in. */
export const runningSessionsFor = perSignIn((ctl: Ctl) => new RunningSessions(ctl))
