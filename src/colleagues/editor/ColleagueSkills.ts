/*
 * Reads the skills of one colleague from their computer and deletes private ones after a second
 * press. All commands go to the same computer and carry the colleague's id. Loads are numbered so
 * that the latest one decides the view, and a deletion ends with a fresh load instead of editing
 * the list here.
 */
import { tr } from '#i18n/locale.ts'
import { errorMessage, isUnconfirmed } from '#relay/errors.ts'
import { type Computer, type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

interface PrivateSkill {
  name: string
  description: string
}

interface ColleagueSkillsView {
  /** Nothing until they were read. */
  own: readonly PrivateSkill[] | undefined
  /** Names of those that every colleague there has. */
  inherited: readonly string[]
  error: string
  /** The error is about reading them. */
  isUnread: boolean
  /** Pressed once: another press deletes it. */
  armed: string | undefined
}

/** What one colleague can do besides the others. */
export class ColleagueSkills extends Store<ColleagueSkillsView> {
  readonly #home: Computer
  /**
   * Number of the latest load; an older one that answers late changes nothing, whether it
   * succeeded or failed.
   */
  #turn = 0

  constructor(
    ctl: ComputerController,
    host: string,
    private readonly colleagueId: string,
  ) {
    super({ own: undefined, inherited: [], error: '', isUnread: false, armed: undefined })
    this.#home = computerOf(ctl, host, 'code')
  }

  #ask = (method: string, params?: object) => this.#home.command(method, { id: this.colleagueId, ...params })

  load = async () => {
    const turn = ++this.#turn
    try {
      const reply = await this.#ask('colleagues.skills')
      if (turn !== this.#turn) return
      const { inherited, private: own } = isRecord(reply) ? reply : {}
      // One of the two lists is enough to go on; only a reply with neither counts as coming from a
      // computer that is too old.
      if (!Array.isArray(inherited) && !Array.isArray(own))
        return this.change({ error: tr('那台电脑版本过旧,看不到技能面板(升级后重开)') })
      this.change({
        own: readRows(own, (row) => {
          // A row without a filled name is dropped, as the name is what a deletion refers to. A
          // missing description becomes an empty string.
          const name = isRecord(row) && filledText(row.name)
          return name ? { name, description: filledText(row.description) ?? '' } : undefined
        }),
        inherited: readRows(inherited, (row) =>
          isRecord(row) && row.enabled === true ? filledText(row.name) : undefined,
        ),
        error: '',
      })
    } catch (error) {
      if (turn === this.#turn) this.change({ error: tr(errorMessage(error)), isUnread: true })
    }
  }

  /** The first press asks, the second deletes. */
  press = async (name: string) => {
    // With one skill armed, pressing another arms that one instead and deletes nothing.
    if (this.snapshot().armed !== name) return this.change({ armed: name })
    // Disarmed before the request, so a further try after a failure takes two presses again.
    this.change({ armed: undefined })
    try {
      await this.#ask('colleagues.skillDelete', { name })
      await this.load()
    } catch (error) {
      const failure = { error: tr(errorMessage(error)), isUnread: false }
      // A definite refusal is shown at once. When the outcome is unknown, the list is read again
      // to find out.
      if (!isUnconfirmed(error)) return this.change(failure)
      // It may be gone all the same.
      await this.load()
      const { error: readError, own } = this.snapshot()
      // The failure counts only if the skill is still listed; an error from reading stays in view
      // instead.
      if (!readError && own?.some((skill) => skill.name === name)) this.change(failure)
    }
  }
}
