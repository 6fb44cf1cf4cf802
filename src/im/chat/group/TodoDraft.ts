import { systemClock } from '#platform/clock.ts'
import { filledText, readRows, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { GroupTodos, NewTodo, TodoRepeat } from '../../data/groups/GroupTodos.ts'
import type { KeptForms } from '../../data/keptForms.ts'

interface Fields {
  text: string
  /** A local date and time as fields have it, or empty. */
  due: string
  repeat: TodoRepeat
  remind: readonly string[]
}

const empty: Fields = { text: '', due: '', repeat: '', remind: [] }
const repeats: readonly string[] = ['daily', 'weekly', 'monthly']

function fieldsIn(forms: KeptForms, todos: GroupTodos): Fields {
  const { due, remind, repeat, text } = forms.get(formOf(todos)) ?? {}
  return {
    text: textOf(text),
    due: textOf(due),
    repeat: repeats.includes(String(repeat)) ? (repeat as TodoRepeat) : '',
    remind: readRows(remind, filledText),
  }
}

/** What somebody is adding to a group's to-dos. It outlives the sheet and the page. */
export class TodoDraft extends Store<Fields & { isAdding: boolean; isPast: boolean }> {
  constructor(
    private readonly todos: GroupTodos,
    private readonly forms: KeptForms,
    private readonly me: string,
    private readonly now: () => number = systemClock.now,
  ) {
    super({ ...fieldsIn(forms, todos), isAdding: false, isPast: false })
  }

  /** Another window of the app may have written on, or added it. */
  protected override whileHeard() {
    const follow = () => this.takeLoaded(fieldsIn(this.forms, this.todos))
    follow()
    return this.forms.subscribe(follow)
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

  /** Whether the group has it by now: then this starts anew, with what was filled in since for the next one. */
  add = async (): Promise<boolean> => {
    const todo = this.#todo()
    const { due, remind, repeat } = this.snapshot()
    // The relay would remind the group at once.
    const isPast = due !== '' && todo.dueAt <= this.now()
    this.change({ isAdding: !isPast, isPast })
    if (isPast) return false
    const error = await this.todos.add(todo)
    this.change({ isAdding: false })
    if (error !== undefined) return false
    const next = this.snapshot()
    const isTimeTheSame = next.due === due && next.remind === remind && next.repeat === repeat
    const text = next.text.trim()
    this.#set({
      ...(isTimeTheSame && empty),
      text: text.startsWith(todo.text) ? text.slice(todo.text.length).trimStart() : text,
    })
    return true
  }

  #todo(): NewTodo {
    const { due, remind, repeat, text } = this.snapshot()
    const isDue = due !== ''
    return {
      text: text.trim(),
      dueAt: isDue ? new Date(due).getTime() : 0,
      repeat: isDue ? repeat : '',
      remind: isDue ? remind : [],
    }
  }

  #set(changes: Partial<Fields>) {
    this.change({ ...changes, isPast: false })
    const { due, remind, repeat, text } = this.snapshot()
    this.forms.keep(formOf(this.todos), { text, due, repeat, remind })
  }
}

const formOf = ({ conv }: GroupTodos) => `todo ${conv}`

const drafts = new WeakMap<GroupTodos, TodoDraft>()

/** The same one each time, so that a sheet that is opened again knows what is still on its way. */
export function todoDraftOf(todos: GroupTodos, forms: KeptForms, me: string): TodoDraft {
  const draft = drafts.get(todos) ?? new TodoDraft(todos, forms, me)
  drafts.set(todos, draft)
  return draft
}
