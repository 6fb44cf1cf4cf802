/*
 * Keeps a simulated computer's file system as one flat map from full path to content, filled with
 * starter files when it is made. Folders are entries without bytes, and the tree exists only in
 * the paths: parents, listings and deletions are worked out by cutting and comparing strings.
 * Lookups need the exact key, so a typed path should go through `spell` first. What can't be read,
 * listed or deleted ends in a `Refusal`.
 */
import { getMimeType } from 'hono/utils/mime'
import { stateOf } from '../core/stateOf.ts'
import { babble } from '../services/speech/babble.ts'
import type { Computer } from './computer.ts'
import { corridor } from './corridor.ts'
import { pdfFile, wordFile, workbook } from './documents.ts'
import { Refusal } from './method.ts'
import { picture } from './picture.ts'

/** The place above the drives of a computer that has them. */
export const drives = '@drives'
const driveNames = ['C:\\', 'D:\\']

/** What may stand behind the name of a folder. */
const ends = /[\\/]+$/

interface Entry {
  /** None for a folder. */
  bytes?: Buffer
}

/** A computer's files, in memory. Paths are spelled as the computer's system does. */
export class Files {
  readonly #entries = new Map<string, Entry>()
  readonly #separator: string
  readonly #roots: readonly string[]

  /**
   * Reads `starters`, a constant further down, so no instance may be made before the module has
   * finished loading.
   */
  constructor(private readonly computer: Computer) {
    this.#separator = computer.platform === 'win32' ? '\\' : '/'
    this.#roots = computer.platform === 'win32' ? driveNames : [computer.rootDir]
    // Makes drives exist even when no starter file lies on them, as with D:\.
    for (const root of this.#roots) this.#entries.set(root, {})
    for (const [path, content] of Object.entries(starters)) this.write(this.inHome(path), content)
  }

  /** "notes/a.md" in the user's own folder. */
  inHome(path: string) {
    return this.join(this.computer.homeDir, ...path.split('/'))
  }

  join(folder: string, ...names: string[]) {
    // Cutting the folder's end keeps roots from doubling the separator: "C:\" and "a" give "C:\a",
    // and "/" and "a" give "/a".
    return [folder.replace(ends, ''), ...names].join(this.#separator)
  }

  /** A path that somebody typed, as the computer itself spells it. */
  spell(typed: string) {
    // On Windows "c:/" becomes "c:" here, which the next line matches to the root "C:\". Below a
    // root the capitals stay as typed.
    const path = (this.#separator === '/' ? typed : typed.replaceAll('/', this.#separator)).replace(ends, '')
    return this.#roots.find((root) => root.replace(ends, '').toLowerCase() === path.toLowerCase()) ?? path
  }

  /** The folder that holds a path; a root holds itself. */
  parent(path: string) {
    const root = this.#roots.find((one) => path.startsWith(one)) ?? this.computer.rootDir
    if (path === root) return root
    const cut = path.lastIndexOf(this.#separator)
    // In "C:\Users" the last separator is at 2, inside the root's three characters, so the root is
    // returned whole with its separator. In "C:\Users\demo" it is at 8, which gives "C:\Users".
    return cut < root.length ? root : path.slice(0, cut)
  }

  has(path: string) {
    return this.#entries.has(path)
  }

  isFolder(path: string) {
    // An empty file still counts as a file, since a Buffer of length 0 is truthy.
    return this.has(path) && !this.#entries.get(path)?.bytes
  }

  list(path: string) {
    if (path === drives && this.#separator === '\\')
      return { path, parent: path, entries: this.#roots.map((name) => ({ name, dir: true })) }
    if (!this.isFolder(path)) throw new Refusal(`没有这个文件夹: ${path}`)
    // A root is its own parent and would list itself without the first condition. Folders come
    // before files, each group by name.
    const entries = [...this.#entries]
      .filter(([child]) => child !== path && this.parent(child) === path)
      .map(([child, { bytes }]) => ({ name: this.name(child), dir: !bytes }))
      .sort((a, b) => Number(b.dir) - Number(a.dir) || a.name.localeCompare(b.name))
    // Going up from a drive leads to the list of drives, which is how a phone gets from C:\ to
    // D:\.
    const isDrive = this.#separator === '\\' && this.#roots.includes(path)
    return { path, parent: isDrive ? drives : this.parent(path), entries }
  }

  /** The files in a folder and in those below it. */
  below(folder: string) {
    // The separator at the end keeps "/a/bc" out of what lies below "/a/b".
    const start = folder.replace(ends, '') + this.#separator
    return [...this.#entries].flatMap(([path, { bytes }]) => (bytes && path.startsWith(start) ? path : []))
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
    // Cuts off parameters such as a charset; an unknown ending counts as plain bytes.
    return getMimeType(path)?.replace(/;.*/, '') ?? 'application/octet-stream'
  }

  write(path: string, content: string | Buffer) {
    this.makeFolder(this.parent(path))
    // Where capitals don't matter, writing "A.md" over "a.md" replaces the content under the old
    // spelling. `Buffer.from` copies, so entries made from the same Buffer don't share their
    // bytes.
    this.#entries.set(this.#sameFile(path) ?? path, { bytes: Buffer.from(content as string) })
  }

  /** Only on Linux do capitals tell two files apart. */
  #sameFile(path: string) {
    if (this.has(path) || this.computer.platform === 'linux') return
    return [...this.#entries.keys()].find((other) => other.toLowerCase() === path.toLowerCase())
  }

  makeFolder(path: string) {
    // Ends the climb at the first folder that exists, so the missing ones above a deep path are
    // made in one call.
    if (this.has(path)) return
    this.#entries.set(path, {})
    this.makeFolder(this.parent(path))
  }

  delete(path: string) {
    if (!this.has(path)) throw new Refusal(`没有这个文件: ${path}`)
    if (this.#roots.includes(path)) throw new Refusal(`不能删除: ${path}`)
    // A Map may lose entries while its keys are walked. The separator keeps "/a/bc" when "/a/b"
    // goes.
    for (const other of this.#entries.keys())
      if (other === path || other.startsWith(path + this.#separator)) this.#entries.delete(other)
  }
}

export const filesOf = stateOf((computer: Computer) => new Files(computer))

/**
 * Keys are relative to the home folder and use "/" on each system; `inHome` puts in the computer's
 * own separator.
 */
const starters: Record<string, string | Buffer> = {
  'Documents/周报.md': '# 周报\n\n- 完成登录页的改版\n- 修好了离线时的重连\n\n下周：把设置页拆开。\n',
  'Documents/budget.csv': 'month,rent,food\nJan,3200,1480\nFeb,3200,1350\n',
  'Documents/六月复盘.pdf': pdfFile(['城西店六月复盘', '七月安排', '预算']),
  'Documents/客流明细.xlsx': workbook({
    客流: [
      ['日期', '门店', '客流', '营业额'],
      ['6 月 20 日', '城西店', 688, 13910],
      ['6 月 20 日', '湖滨店', 391, 8270],
    ],
    排班: [
      ['门店', '周末人数'],
      ['城西店', 5],
    ],
  }),
  'Documents/试喝记录.docx': wordFile([
    '# 试喝记录',
    '云岭：果酸明亮，余味短。',
    '南山：偏苦，适合加奶。[^上周烘的豆子。]',
  ]),
  'Documents/看板.html':
    '<!doctype html><title>看板</title><h1>今日客流</h1><p id="sum"></p><script>sum.textContent = 688 + 391</script>',
  'Pictures/hills.png': picture(480, 320),
  'Videos/门店走廊.mp4': corridor,
  'Music/周报朗读.mp3': babble('周报：离线重连做完了，登录页改好了，下周拆设置页。'),
  'projects/notes-app/README.md': '# notes-app\n\nA small note taker.\n\n    npm start\n',
  'projects/notes-app/package.json':
    '{\n  "name": "notes-app",\n  "scripts": { "start": "node src/main.js" }\n}\n',
  'projects/notes-app/src/main.js': "import { open } from './notes.js'\n\nconsole.log(await open('today'))\n",
  'projects/notes-app/src/notes.js':
    'export async function open(name) {\n  const notes = await load()\n  return notes.find((note) => note.name == name)\n}\n',
  'projects/website/index.html': '<!doctype html>\n<title>Hello</title>\n<h1>Hello</h1>\n',
  'projects/website/teaser/teaser.mp4': corridor,
  'projects/website/teaser/index.html':
    '<!doctype html><title>Teaser</title><style>body { margin: 0; display: grid; place-items: center; height: 100vh; background: #20261f; color: #f0ead8; font: 600 28px sans-serif }</style><p>Hello</p>',
  'projects/website/teaser/DESIGN.md': '# Teaser\n\nDark green, warm white, one word at a time.\n',
  'projects/website/teaser/keyframes/1.png': picture(320, 180),
  'projects/website/teaser/keyframes/2.png': picture(240, 180),
}
