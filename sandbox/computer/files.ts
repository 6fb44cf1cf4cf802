import { getMimeType } from 'hono/utils/mime'
import { stateOf } from '../core/stateOf.ts'
import type { Computer } from './computer.ts'
import { Refusal } from './method.ts'
import { picture } from './picture.ts'

const drives = '@drives'

interface Entry {
  /** None for a folder. */
  bytes?: Buffer
}

/** A computer's files, in memory. Paths are spelled as the computer's system does. */
export class Files {
  readonly #entries = new Map<string, Entry>()
  readonly #separator: string

  constructor(private readonly computer: Computer) {
    this.#separator = computer.platform === 'win32' ? '\\' : '/'
    this.makeFolder(computer.rootDir)
    for (const [path, content] of Object.entries(starters)) this.write(this.inHome(path), content)
  }

  /** "notes/a.md" in the user's own folder. */
  inHome(path: string) {
    return this.join(this.computer.homeDir, ...path.split('/'))
  }

  join(folder: string, ...names: string[]) {
    return [folder.replace(/[\\/]+$/, ''), ...names].join(this.#separator)
  }

  /** The folder that holds a path; a root holds itself. */
  parent(path: string) {
    const { rootDir } = this.computer
    if (path === rootDir) return rootDir
    const cut = path.lastIndexOf(this.#separator)
    return cut < rootDir.length ? rootDir : path.slice(0, cut)
  }

  has(path: string) {
    return this.#entries.has(path)
  }

  list(path: string) {
    if (path === drives) return { path, parent: path, entries: [{ name: this.computer.rootDir, dir: true }] }
    if (!this.has(path) || this.#entries.get(path)?.bytes) throw new Refusal(`没有这个文件夹: ${path}`)
    const entries = [...this.#entries]
      .filter(([child]) => child !== path && this.parent(child) === path)
      .map(([child, { bytes }]) => ({ name: this.name(child), dir: !bytes }))
      .sort((a, b) => Number(b.dir) - Number(a.dir) || a.name.localeCompare(b.name))
    const isDrive = this.computer.platform === 'win32' && path === this.computer.rootDir
    return { path, parent: isDrive ? drives : this.parent(path), entries }
  }

  name(path: string) {
    return path.slice(path.lastIndexOf(this.#separator) + 1)
  }

  read(path: string) {
    const bytes = this.#entries.get(path)?.bytes
    if (!bytes) throw new Refusal(`没有这个文件: ${path}`)
    return bytes
  }

  mediaType(path: string) {
    return getMimeType(path)?.replace(/;.*/, '') ?? 'application/octet-stream'
  }

  write(path: string, content: string | Buffer) {
    this.makeFolder(this.parent(path))
    this.#entries.set(path, { bytes: Buffer.from(content as string) })
  }

  makeFolder(path: string) {
    if (this.has(path)) return
    this.#entries.set(path, {})
    this.makeFolder(this.parent(path))
  }

  delete(path: string) {
    if (!this.has(path)) throw new Refusal(`没有这个文件: ${path}`)
    for (const other of this.#entries.keys())
      if (other === path || other.startsWith(path + this.#separator)) this.#entries.delete(other)
  }
}

export const filesOf = stateOf((computer: Computer) => new Files(computer))

const starters: Record<string, string | Buffer> = {
  'Documents/周报.md': '# 周报\n\n- 完成登录页的改版\n- 修好了离线时的重连\n\n下周：把设置页拆开。\n',
  'Documents/budget.csv': 'month,rent,food\nJan,3200,1480\nFeb,3200,1350\n',
  'Pictures/hills.png': picture(480, 320),
  'projects/notes-app/README.md': '# notes-app\n\nA small note taker.\n\n    npm start\n',
  'projects/notes-app/package.json':
    '{\n  "name": "notes-app",\n  "scripts": { "start": "node src/main.js" }\n}\n',
  'projects/notes-app/src/main.js': "import { open } from './notes.js'\n\nconsole.log(await open('today'))\n",
  'projects/notes-app/src/notes.js':
    'export async function open(name) {\n  const notes = await load()\n  return notes.find((note) => note.name == name)\n}\n',
  'projects/website/index.html': '<!doctype html>\n<title>Hello</title>\n<h1>Hello</h1>\n',
}
