import { filledText, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { NewTodo, TodoRepeat } from '../../data/groups/GroupTodos.ts'
import type { KeptForms } from '../../data/keptForms.ts'

interface TodoDraftView {
  text: string
  /** A local date and time as fields have it, or empty. */
  due: string
  repeat: TodoRepeat
  remind: readonly string[]
}

const empty: TodoDraftView = { text: '', due: '', repeat: '', remind: [] }
const repeats: readonly string[] = ['daily', 'weekly', 'monthly']

/** What somebody is adding to a group's to-dos. It outlives the sheet and the page. */
export class TodoDraft extends Store<TodoDraftView> {
  constructor(
    private readonly forms: KeptForms,
    /** By which it is kept. */
    private readonly name: string,
    private readonly me: string,
  ) {
    const { due, remind, repeat, text } = forms.get(name) ?? {}
    super({
      text: filledText(text) ?? '',
      due: filledText(due) ?? '',
      repeat: repeats.includes(String(repeat)) ? (repeat as TodoRepeat) : '',
      remind: readRows(remind, filledText),
    })
  }

  write = (text: string) => this.#set({ text })

  repeat = (repeat: TodoRepeat) => this.#set({ repeat })

  /** Without a time nobody is reminded; with the first one it is the user. */
  dueAt = (due: string) => {
    const { remind, repeat } = this.snapshot()
    if (!due) this.#set({ due: '', repeat: '', remind: [] })
    else this.#set({ due, repeat, remind: remind.length ? remind : [this.me] })
  }

  toggle = (key: string) => {
    const { remind } = this.snapshot()
    this.#set({ remind: remind.includes(key) ? remind.filter((one) => one !== key) : [...remind, key] })
  }

  /** Starts anew, with what was typed since behind the text of that one. */
  sent = ({ text: sent }: Pick<NewTodo, 'text'>) => {
    const text = this.snapshot().text.trim()
    this.#set({ ...empty, text: text.startsWith(sent) ? text.slice(sent.length).trimStart() : text })
  }

  todo(): NewTodo {
    const { due, remind, repeat, text } = this.snapshot()
    const isDue = due !== ''
    return {
      text: text.trim(),
      dueAt: isDue ? new Date(due).getTime() : 0,
      repeat: isDue ? repeat : '',
      remind: isDue ? remind : [],
    }
  }

  #set(changes: Partial<TodoDraftView>) {
    this.change(changes)
    this.forms.keep(this.name, { ...this.snapshot() })
  }
}
