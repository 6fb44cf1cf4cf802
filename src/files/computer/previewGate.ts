import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hostSupportsMediaPreview, supportsMediaPreview } from '#shared/hosts/versions.ts'

const probeMs = 8000

type GateController = ComputerController & Pick<MultiNodeController, 'hosts'>

/** What computers answered when they were asked; a probe under way is shared. */
const probes = new Map<string, Promise<boolean>>()

/** Whether the computer can send a small picture in the place of a large one. */
export async function previewGate(ctl: GateController, host: string): Promise<boolean> {
  const version = ctl.hosts.find(({ device }) => device === host)?.version
  if (hostSupportsMediaPreview(version)) return true
  const key = JSON.stringify([ctl.account, host, version])
  const known = probes.get(key)
  if (known) return known
  const asked = computerOf(ctl, host)
    .command('system.info', { probe: 'media.preview' }, probeMs)
    .then((reply) => {
      const isSupported = supportsMediaPreview(reply)
      const cap = isSupported ? '1' : 'absent'
      console.info(`[media] preview gate host=${host.slice(0, 8)} v=${version || '?'} cap=${cap}`)
      return isSupported
    })
    .catch(() => {
      probes.delete(key)
      return false
    })
  probes.set(key, asked)
  return asked
}
