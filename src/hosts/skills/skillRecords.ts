import { filledText, isNumberBetween, isRecord, listOf, textOf } from '#shared/records.ts'

/** Skills serve the assistant ("workspace") or coding sessions, or both. */
export type SkillWorld = 'code' | 'workspace'

export interface InstalledSkill {
  name: string
  description: string
  worlds: readonly SkillWorld[]
  /** Where it is switched on. */
  enabledWorlds: readonly SkillWorld[]
  /** Skills of one group are shown, switched and removed together. */
  group?: string
  groupLabel?: string
  /** Can be switched off, but not deleted. */
  builtin: boolean
}

export interface SkillsListing {
  skills: readonly InstalledSkill[]
  /** What came from the store, by the id of its entry. */
  storeInstalls: ReadonlyMap<string, { version: string; skills: readonly string[] }>
}

export interface StoreSkill {
  id: string
  name: string
  version: string
  description: string
  worlds: readonly SkillWorld[]
  size?: number
  /** Where the computer gets it from. */
  url: string
}

function worldsOf(value: unknown): readonly SkillWorld[] | undefined {
  if (!Array.isArray(value)) return
  return (['code', 'workspace'] as const).filter((world) => value.includes(world))
}

function readSkill(value: unknown): InstalledSkill | undefined {
  const name = isRecord(value) && filledText(value.name)
  if (!name) return
  const worlds = worldsOf(value.worlds)
  const group = filledText(value.group)
  const groupLabel = filledText(value.groupLabel)
  return {
    name,
    description: textOf(value.description),
    worlds: worlds ?? ['workspace'],
    enabledWorlds: worldsOf(value.enabledWorlds) ?? worlds ?? [],
    ...(group && { group }),
    ...(groupLabel && { groupLabel }),
    builtin: value.builtin === true,
  }
}

export function readSkillsListing({
  skills,
  storeInstalls,
}: {
  skills: readonly unknown[]
  storeInstalls: unknown
}): SkillsListing {
  const installs = Object.entries(isRecord(storeInstalls) ? storeInstalls : {}).flatMap(([id, install]) => {
    if (!isRecord(install)) return []
    const names = listOf(install.skills).filter((name) => typeof name === 'string')
    return [[id, { version: textOf(install.version), skills: names }] as const]
  })
  return { skills: skills.flatMap((skill) => readSkill(skill) ?? []), storeInstalls: new Map(installs) }
}

/** What the store has for a world; without an address nothing can be installed. */
export function readStoreCatalogue(reply: unknown, world: SkillWorld): readonly StoreSkill[] {
  return listOf(isRecord(reply) ? reply.skills : undefined).flatMap((entry): StoreSkill[] => {
    const { id, name, url, size } = isRecord(entry) ? entry : {}
    const worlds = isRecord(entry) ? (worldsOf(entry.worlds) ?? []) : []
    const [key, address] = [filledText(id), filledText(url)]
    if (!key || !address || !worlds.includes(world)) return []
    const { version, description } = entry as Record<string, unknown>
    return [
      {
        id: key,
        name: filledText(name) ?? key,
        version: textOf(version),
        description: textOf(description),
        worlds,
        ...(isNumberBetween(size, 0, Number.MAX_SAFE_INTEGER) && { size }),
        url: address,
      },
    ]
  })
}
