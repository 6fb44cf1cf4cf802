/*
 * Counts the skills on one computer and keeps the number with the key of the place and account it
 * was counted for. The key follows the controller; when it changes, or the pane comes into sight
 * again, an effect counts anew. A number is handed out only while its key is still the current
 * one.
 */
import { useContext, useEffect, useState } from 'react'
import { type SkillPlace, skillPlace, skillPlaceKey } from '#hosts/skills/skillPlace.ts'
import { readSkillsListing } from '#hosts/skills/skillRecords.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'

/** The selected computer, else the first that is there. */
function placeOf(ctl: MultiNodeController): SkillPlace | undefined {
  // A selected computer is taken even if it is offline; the search for an online one starts only
  // when none is selected.
  const device = ctl.host ?? ctl.hosts.find(({ online }) => online)?.device
  const place = device ? skillPlace(ctl, device, { world: 'workspace' }) : undefined
  return place?.trouble ? undefined : place
}

async function countSkills(ctl: MultiNodeController) {
  const place = placeOf(ctl)
  if (!place) return undefined
  const identity = place.identities.workspace
  // A place with a workspace identity is asked through that identity's scope, any other through
  // the controller itself.
  const listing = await (identity ? ctl.cloudScope(identity) : ctl).skillsList(place.device)
  return listing ? readSkillsListing(listing).skills.length : undefined
}

/**
 * How many skills the assistant has; nothing while that isn't known. `paused` while their page is open, perhaps beside
 * the number.
 */
export function useSkillCount(ctl: MultiNodeController, paused: boolean) {
  const visible = useContext(PaneActiveContext) && !paused
  // A string rather than the place itself, so the effect below compares by value and doesn't run
  // again for an equal place.
  const key = useController(ctl, (ctl) => {
    const place = placeOf(ctl)
    return place && skillPlaceKey(place, accountKeyOf(ctl))
  })
  const [counted, setCounted] = useState<{ key: string; count: number }>()
  useEffect(() => {
    if (!visible || !key) return
    let wanted = true
    // An unknown count or a failed request changes nothing, so an earlier number for the same key
    // stays.
    countSkills(ctl)
      .then((count) => count !== undefined && wanted && setCounted({ key, count }))
      .catch(() => {})
    // Drops an answer that arrives after the key has changed or the pane was hidden.
    return () => {
      wanted = false
    }
  }, [ctl, key, visible])
  // Hides the number of the previous computer or account at once, without waiting for the new
  // count.
  return counted?.key === key ? counted?.count : undefined
}
