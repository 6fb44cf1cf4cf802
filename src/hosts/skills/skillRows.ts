import type { InstalledSkill, SkillsListing, SkillWorld, StoreSkill } from './skillRecords.ts'

/** A skill, or a group of them, as one world has it. */
export interface SkillRow {
  key: string
  world: SkillWorld
  members: readonly [InstalledSkill, ...InstalledSkill[]]
  label: string
  enabled: 'all' | 'some' | 'none'
  /** Which worlds have it. */
  scope: readonly SkillWorld[]
  isFromStore: boolean
  /** It can't be deleted. */
  isBuiltin: boolean
}

const lower = (text: string) => text.toLowerCase()

export function groupSkillRows({ skills, storeInstalls }: SkillsListing, world: SkillWorld): SkillRow[] {
  const stored = new Set([...storeInstalls.values()].flatMap((install) => install.skills.map(lower)))
  const groups = new Map<string, [InstalledSkill, ...InstalledSkill[]]>()
  for (const skill of skills) {
    if (!skill.worlds.includes(world)) continue
    const key = `${world}:${skill.group ? `group:${lower(skill.group)}` : `skill:${lower(skill.name)}`}`
    const members = groups.get(key)
    if (members) members.push(skill)
    else groups.set(key, [skill])
  }
  return [...groups].map(([key, members]) => {
    const on = members.filter(({ enabledWorlds }) => enabledWorlds.includes(world)).length
    const worlds = new Set(members.flatMap((skill) => skill.worlds))
    return {
      key,
      world,
      members,
      label: members[0].groupLabel ?? members[0].name,
      enabled: on === members.length ? 'all' : on > 0 ? 'some' : 'none',
      scope: [...worlds],
      isFromStore: members.every(({ name }) => stored.has(lower(name))),
      isBuiltin: members.some(({ builtin }) => builtin),
    }
  })
}

/** Whether an entry of the store is installed in a world, and up to date. */
export function storeInstallState(
  { id, version }: Pick<StoreSkill, 'id' | 'version'>,
  { skills, storeInstalls }: SkillsListing,
  world: SkillWorld,
): 'none' | 'installed' | 'update' {
  const install = storeInstalls.get(id)
  const names = new Set(install?.skills.map(lower))
  const isThere = skills.some((skill) => skill.worlds.includes(world) && names.has(lower(skill.name)))
  if (!install || !isThere) return 'none'
  return install.version === version ? 'installed' : 'update'
}

/** The name of a world, or of both together. */
export function worldScopeLabel(worlds: readonly SkillWorld[]) {
  if (worlds.length !== 1) return '通用'
  return worlds[0] === 'code' ? '代码' : '助理'
}
