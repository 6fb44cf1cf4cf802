import { isNativeApp } from '#platform/native.ts'
import {
  type PreviewProxyEvents,
  type PreviewProxyPlugin,
  previewProxyPlugin,
} from '#platform/plugins/previewProxy.ts'
import type { ComputerController } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { PreviewTarget } from './previewTarget.ts'

export type TunnelController = ComputerController & Pick<MultiNodeController, 'relayHost' | 'watchHost'>

/** A tunnel to the computer, and what to show of the page at its end. */
export interface PreviewHandle {
  url: string
  /** Where the phone listens. */
  port: number
  /** Empty in the browser window. */
  guard: string
  target: PreviewTarget
  stop(): Promise<void>
  /** The page is open in a browser window of its own. */
  native?: true
  /** Brings that window back. */
  reopen?(): Promise<unknown>
}

/** Where the phone serves what the computer has fetched. */
export const localProxy = '127.0.0.1'

export function requiredPlugin(): PreviewProxyPlugin {
  const plugin = isNativeApp ? previewProxyPlugin() : undefined
  if (!plugin) throw new Error('预览仅在 App 内支持')
  return plugin
}

type Handlers = { [Name in keyof PreviewProxyEvents]?: (event: PreviewProxyEvents[Name]) => void }

/** Listens to the plug-in; the answer ends that. */
export async function listenToProxy(plugin: PreviewProxyPlugin, handlers: Handlers) {
  const registrations = Object.entries(handlers).map(([name, handler]) =>
    plugin.addListener(name as keyof PreviewProxyEvents, handler as (event: object) => void),
  )
  const end = async () => {
    const settled = await Promise.allSettled(registrations)
    const removals = settled.map((result) => result.status === 'fulfilled' && result.value.remove())
    await Promise.allSettled(removals)
  }
  try {
    await Promise.all(registrations)
  } catch (error) {
    await end()
    throw error
  }
  return end
}

export const stopPreviewProxy = async (handle?: PreviewHandle) => handle?.stop()
