import { storedSession } from '#account/storedSession.ts'
import type { Locale } from '#i18n/locale.ts'
import { type RelayNodeId, relayNodes } from '#relay/http/relayNodes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** A region's name; an id that is no region stands for itself. */
export const regionLabel = (id: string, locale: Locale) =>
  relayNodes.find((node) => node.id === id)?.[locale] ?? id

type Regions = Pick<MultiNodeController, 'preferredNode' | 'setPreferredNode'>

/** Makes the region the primary one, now and at the next sign-in; without one the fastest serves. */
export async function chooseRegion(ctl: Regions, id: RelayNodeId | undefined) {
  const region = relayNodes.find((node) => node.id === id)
  if (region) storedSession.url = region.ws
  await ctl.setPreferredNode(id)
}
