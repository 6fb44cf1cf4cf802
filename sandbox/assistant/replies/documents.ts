/*
 * Answers with a list of links to six fixed documents in the home folder, without checking here
 * whether they exist.
 */
import { filesOf } from '../../computer/files.ts'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'

const names = ['六月复盘.pdf', '客流明细.xlsx', '试喝记录.docx', '看板.html', '周报.md', 'budget.csv']

async function show(turn: Turn) {
  const files = filesOf(turn.assistant.computer)
  // encodeURI keeps the slashes of the path but escapes Chinese characters and blanks; a bare
  // blank would break the Markdown link.
  const links = names.map((name) => `- [${name}](${encodeURI(files.inHome(`Documents/${name}`))})`)
  const intro = turn.text(
    '电脑上有这些文档，点一下就能看：',
    'These documents are on the computer. Tap one to read it:',
  )
  await turn.say(`${intro}\n\n${links.join('\n')}`)
}

export const documentDemos: readonly Demo[] = [
  {
    words: /文档|document/i,
    zh: ['文档', '电脑上的文档，可以在手机上看'],
    en: ['documents', 'documents of the computer, to be read on the phone'],
    play: show,
  },
]
