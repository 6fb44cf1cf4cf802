/*
 * Carries out what a phone asks of one computer about its colleagues. A colleague and its
 * conversation point at each other, by sessionId and colleagueId: create makes both, promote ties
 * a new colleague to an existing session, and demote undoes the tie. Each method first checks its
 * input with params, and changes to the list end in tell, which has the computer announce them.
 */
import { randomUUID } from 'node:crypto'
import { assistantOf } from '../../assistant/assistantOf.ts'
import { type Call, type Methods, Refusal, world } from '../../computer/method.ts'
import { anyText, listOf, optional, params, text } from '../../core/shape.ts'
import { type Colleague, colleaguesOf } from './state.ts'

const profile = { name: text, title: text, avatar: anyText, persona: anyText }

/** Every colleague has these. */
const inheritedSkills = [
  { name: '代码审查', enabled: true },
  { name: '双语对照翻译', enabled: true },
  { name: '旧流程', enabled: false },
]

/**
 * Searches only the computer that was called, not the account's others, and refuses when nobody
 * has this id.
 */
function colleagueOf({ computer }: Call, id: string) {
  const colleague = colleaguesOf(computer).find((one) => one.id === id)
  if (!colleague) throw new Refusal('没有这位同事')
  return colleague
}

/**
 * The type of `fields` leaves out what is set here, so a caller can't supply its own id, host or
 * times.
 */
function add(
  call: Call,
  sessionId: string,
  fields: Omit<Colleague, 'createdAt' | 'hostId' | 'id' | 'sessionId' | 'updatedAt'>,
) {
  const { computer } = call
  const now = computer.clock.now()
  const colleague: Colleague = {
    ...fields,
    id: `col-${randomUUID()}`,
    sessionId,
    hostId: computer.device,
    createdAt: now,
    updatedAt: now,
  }
  colleaguesOf(computer).push(colleague)
  return tell(call, colleague)
}

/** Everybody's list has changed. */
function tell({ computer }: Call, colleague: Colleague) {
  computer.colleaguesChanged()
  return { colleague }
}

export const colleagueMethods: Methods = {
  'colleagues.list': (call) => {
    params(call, { world })
    return { colleagues: colleaguesOf(call.computer) }
  },

  'colleagues.create': (call) => {
    const fields = params(call, { ...profile, cwd: optional(text), kbIds: optional(listOf(text)), world })
    // cwd belongs to the session, so it is split off and not stored on the colleague; without one,
    // the home directory is used.
    const { cwd = call.computer.homeDir, world: _, ...rest } = fields
    // Made up front because each side needs the other's id: the colleague is added with this one,
    // then the session opens with made.colleague.id.
    const id = `colleague-${randomUUID()}`
    const made = add(call, id, rest)
    assistantOf(call.computer).open({
      id,
      colleagueId: made.colleague.id,
      world: 'code',
      title: rest.name,
      cwd,
      messages: [],
    })
    return made
  },

  'colleagues.promote': (call) => {
    const {
      sessionId,
      world: _,
      ...fields
    } = params(call, {
      sessionId: text,
      ...profile,
      kbIds: optional(listOf(text)),
      world,
    })
    const assistant = assistantOf(call.computer)
    const session = assistant.find(sessionId)
    // Checked before add, so a refusal leaves no colleague without a conversation.
    if (!session) throw new Refusal('没有这个会话')
    const made = add(call, sessionId, fields)
    session.colleagueId = made.colleague.id
    assistant.changed(session)
    return made
  },

  'colleagues.update': (call) => {
    const {
      id,
      world: _,
      ...fields
    } = params(call, {
      id: text,
      ...profile,
      kbIds: listOf(text),
      world,
    })
    const colleague = colleagueOf(call, id)
    // Replaces the whole profile and kbIds, which are required here. Fields outside them, such as
    // pinnedAt, groupId and skills, stay.
    Object.assign(colleague, fields, { updatedAt: call.computer.clock.now() })
    return tell(call, colleague)
  },

  'colleagues.demote': (call) => {
    const { id } = params(call, { id: text, world })
    const colleague = colleagueOf(call, id)
    const all = colleaguesOf(call.computer)
    // Cut out in place, because this array is the computer's stored list.
    all.splice(all.indexOf(colleague), 1)
    const assistant = assistantOf(call.computer)
    const session = assistant.find(colleague.sessionId)
    // The conversation outlives its colleague and only loses the tie. It may also be gone already,
    // which is no error.
    if (session) {
      session.colleagueId = undefined
      assistant.changed(session)
    }
    tell(call, colleague)
  },

  'colleagues.draftPersona': async (call) => {
    const { name, title } = params(call, { name: text, title: text, world })
    // Waits by the computer's clock, as if the text were being written. Nothing is stored.
    await call.computer.clock.wait(2000)
    return { persona: `我是${name}，做${title}。说话简短，先给结论再给理由；拿不准的会先问。` }
  },

  'colleagues.skills': (call) => {
    const { id } = params(call, { id: text, world })
    return { inherited: inheritedSkills, private: colleagueOf(call, id).skills ?? [] }
  },

  'colleagues.skillDelete': (call) => {
    const { id, name } = params(call, { id: text, name: text, world })
    const colleague = colleagueOf(call, id)
    // Assigns a new array instead of cutting the old one, because the skills of the initial
    // colleagues come from a constant shared between accounts. An unknown name removes nothing.
    colleague.skills = colleague.skills?.filter((skill) => skill.name !== name)
  },
}
