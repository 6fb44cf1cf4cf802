/*
 * Answers calls that list, switch, delete and install the skills of a computer. Each call has its
 * params checked first, then reads or changes the state that skillsOf holds for the call's
 * computer, so what one method changes shows in the next list. The store's catalogue is fixed and
 * the same for all computers; an install finds its entry there by download URL and turns it into
 * an installed skill.
 */
import type { Computer } from '../../computer/computer.ts'
import { type Methods, Refusal, world } from '../../computer/method.ts'
import { flag, listOf, object, oneOf, optional, params, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

type World = 'code' | 'workspace'

interface Skill {
  name: string
  description: string
  worlds: World[]
  /**
   * Where the skill is switched on now; when empty, it is still listed but disabled everywhere.
   */
  enabledWorlds: World[]
  /**
   * Skills with the same group are switched together by skills.setEnabled.
   */
  group?: string
  groupLabel?: string
  builtin?: boolean
  commands?: { name: string; description: string }[]
}

interface Skills {
  installed: Skill[]
  /**
   * Keyed by store id; skills holds the names that the install put into the installed list.
   */
  storeInstalls: Record<string, { version: string; skills: string[] }>
}

const storeUrl = 'https://store.sandbox.invalid/download/skill/'

/**
 * The url added to each entry is what skills.install compares with the source of an order, so it
 * must stay unique.
 */
const store = [
  {
    id: 'meeting-notes',
    name: '会议纪要',
    version: '1.2.0',
    description: '把录音和速记整理成纪要和待办。',
    worlds: ['workspace'],
    size: 48_200,
  },
  {
    id: 'release-notes',
    name: 'Release notes',
    version: '2.0.1',
    description: 'Turns merged changes into notes for readers.',
    worlds: ['code', 'workspace'],
    size: 31_700,
  },
  {
    id: 'tidy-tables',
    name: '表格整理',
    version: '2.1.0',
    description: '把零散表格合成一张，标出对不上的行。',
    worlds: ['workspace'],
    size: 1_240_000,
  },
  {
    id: 'one-page-site',
    name: '单页网站',
    version: '3.0.0',
    description: '一句话做出活动页，可以直接预览。',
    worlds: ['code'],
    size: 4_800_000,
  },
].map((entry) => ({ ...entry, url: `${storeUrl}${entry.id}` }))

const worlds = listOf(oneOf('code', 'workspace'))

/**
 * The start covers uneven cases: of three skills in the group 'receipts' only the first is
 * enabled, and 'tidy-tables' is installed as 1.9.2 while the store has 2.1.0.
 */
const skillsOf = stateOf(
  (_: Computer): Skills => ({
    installed: [
      {
        name: 'documents',
        description: '读写文档、表格和幻灯片。',
        worlds: ['workspace'],
        enabledWorlds: ['workspace'],
        builtin: true,
      },
      {
        name: 'code-review',
        description: '审阅改动，指出问题。',
        worlds: ['code'],
        enabledWorlds: ['code'],
        commands: [{ name: 'review', description: '审阅当前改动' }],
      },
      ...['receipt-photos', 'receipt-totals', 'receipt-tax'].map((name, at) => ({
        name,
        description: '从照片里读出金额、日期和税号。',
        worlds: ['workspace' as const],
        enabledWorlds: at === 0 ? ['workspace' as const] : [],
        group: 'receipts',
        groupLabel: '票据识别',
      })),
      {
        name: 'tidy-tables',
        description: '把零散表格合成一张。',
        worlds: ['workspace'],
        enabledWorlds: ['workspace'],
        group: 'tidy-tables',
        groupLabel: '表格整理',
      },
    ],
    storeInstalls: { 'tidy-tables': { version: '1.9.2', skills: ['tidy-tables'] } },
  }),
)

export const skillMethods: Methods = {
  'skills.list': (call) => {
    params(call, { world })
    const { installed, storeInstalls } = skillsOf(call.computer)
    return { skills: installed, storeInstalls }
  },

  'skills.listPackages': (call) => {
    const asked = params(call, {
      world: oneOf('code', 'workspace'),
      sessionId: optional(text),
      colleagueId: optional(text),
    })
    // Only the code world demands a session; for 'workspace' it may be left out.
    if (asked.world === 'code' && !asked.sessionId) throw new ShapeError('params.sessionId is missing')
    const packages = skillsOf(call.computer)
      .installed.filter((skill) => skill.worlds.includes(asked.world))
      .map((skill) => {
        // A skill that supports the world but is switched off there stays in the answer, marked as
        // unavailable with a reason.
        const available = skill.enabledWorlds.includes(asked.world)
        return {
          id: skill.name,
          name: skill.name,
          description: skill.description,
          insertText: `@${skill.name} `,
          available,
          source: skill.builtin ? 'builtin' : 'local',
          scope: 'shared',
          ...(!available && { unavailableReason: 'disabled' }),
        }
      })
    return { errors: [], packages }
  },

  'skills.storeCatalog': (call) => {
    const asked = params(call, { world: oneOf('code', 'workspace') })
    return { skills: store.filter((entry) => entry.worlds.includes(asked.world)) }
  },

  'skills.setEnabled': (call) => {
    const { name, enabled, worlds: changed } = params(call, { name: text, enabled: flag, worlds, world })
    const { installed } = skillsOf(call.computer)
    const named = installed.find((candidate) => candidate.name === name)
    if (!named) throw new Refusal(`没有这个技能: ${name}`)
    // Without the test for undefined, all ungrouped skills would count as one group, and switching
    // 'documents' would switch 'code-review' too.
    const isOfGroup = ({ group }: Skill) => group !== undefined && group === named.group
    for (const skill of installed.filter((candidate) => candidate === named || isOfGroup(candidate))) {
      // The changed worlds are taken out before they are added back, so one that is already on
      // isn't doubled: ['code'] with ['code', 'workspace'] enabled gives just these two.
      const others = skill.enabledWorlds.filter((enabledWorld) => !changed.includes(enabledWorld))
      skill.enabledWorlds = enabled ? [...others, ...changed] : others
    }
  },

  'skills.delete': (call) => {
    const { name } = params(call, { name: text, world })
    const skills = skillsOf(call.computer)
    const skill = skills.installed.find((candidate) => candidate.name === name)
    if (skill?.builtin) return 'official'
    // For an unknown name skill is undefined, so the filter keeps everything and the answer is
    // 'missing'.
    skills.installed = skills.installed.filter((candidate) => candidate !== skill)
    return skill ? 'deleted' : 'missing'
  },

  'skills.install': async (call) => {
    const order = params(call, { source: text, worlds, store: object({ id: text, version: text }), world })
    const entry = store.find(({ url }) => url === order.source)
    if (!entry) throw new Refusal('下载失败：HTTP 404')
    await call.computer.clock.wait(1500)
    // The installed list is read after the wait, so what other calls changed meanwhile isn't
    // overwritten.
    const skills = skillsOf(call.computer)
    const skill: Skill = {
      name: entry.id,
      description: entry.description,
      worlds: order.worlds,
      enabledWorlds: order.worlds,
      group: entry.id,
      groupLabel: entry.name,
    }
    // A skill of the same name is replaced, not doubled, and the new one goes to the end of the
    // list.
    skills.installed = [...skills.installed.filter(({ name }) => name !== skill.name), skill]
    skills.storeInstalls[entry.id] = { version: order.store.version, skills: [skill.name] }
    return [{ name: skill.name }]
  },
}
