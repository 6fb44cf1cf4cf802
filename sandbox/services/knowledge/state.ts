/*
 * Describes what a computer knows and gives it something to begin with. Documents and pairs name
 * their library by kbId instead of lying inside it. The starter documents are also written as
 * files into the computer's home, because a retry reads the file again from its path.
 */
import type { Computer } from '../../computer/computer.ts'
import { pdfFile, wordFile } from '../../computer/documents.ts'
import { filesOf } from '../../computer/files.ts'
import { stateOf } from '../../core/stateOf.ts'

export interface KnowledgeDocument {
  id: string
  kbId: string
  filename: string
  relativePath?: string
  /**
   * Reading a document sets only 'parsing' and 'ready'; the other two come from the starter
   * documents.
   */
  status: 'ready' | 'parsing' | 'needs-env' | 'error'
  error?: string
  pages?: number
  chunks?: number
  /** Where the source file lies. */
  path: string
  /** What the search finds. */
  passages: readonly string[]
}

export interface Pair {
  id: string
  kbId: string
  question: string
  answer: string
  tags: string[]
}

export interface Library {
  id: string
  name: string
  semantic: boolean
  /** How many of its passages can be found by their meaning. */
  embedded: number
}

export interface Knowledge {
  libraries: Library[]
  documents: KnowledgeDocument[]
  pairs: Pair[]
  /**
   * The number in the next new id, shared by all three lists. It only goes up, also after
   * deletions.
   */
  next: number
}

export const knowledgeOf = stateOf((computer: Computer): Knowledge => {
  const files = filesOf(computer)
  // Writes the file and describes it in one step, so path and content agree. Everything goes to
  // kb1, which leaves kb2 as an example of an empty library.
  const starter = (
    id: string,
    relativePath: string,
    content: Buffer | string,
    rest: Pick<KnowledgeDocument, 'status' | 'passages'> & Partial<KnowledgeDocument>,
  ): KnowledgeDocument => {
    const path = files.inHome(`.pemberlo/knowledge/${relativePath}`)
    files.write(path, content)
    return { id, kbId: 'kb1', filename: files.name(path), relativePath, path, ...rest }
  }
  return {
    libraries: [
      { id: 'kb1', name: '门店运营手册', semantic: false, embedded: 0 },
      { id: 'kb2', name: 'Roastery', semantic: false, embedded: 0 },
    ],
    documents: [
      starter('d1', '排班与考勤/早晚班交接流程.docx', wordFile(['交接时清点现金，核对库存。']), {
        status: 'ready',
        pages: 6,
        passages: ['交接时清点现金，核对库存。'],
      }),
      starter('d2', '排班与考勤/考勤机说明书-扫描件.pdf', pdfFile(['']), {
        status: 'error',
        error: '扫描页没有文字，需要 AI 识别',
        passages: [],
      }),
      starter('d3', '排班与考勤/新店长培训.ppt', 'ppt', { status: 'needs-env', passages: [] }),
      starter('d4', '食品安全/冷藏/温度记录.md', '# 温度记录\n\n冷藏柜保持在 0 到 4 度。\n', {
        status: 'ready',
        chunks: 2,
        passages: ['冷藏柜保持在 0 到 4 度。'],
      }),
      starter('d5', '常见问题.md', '# 常见问题\n\n周末几点开门？八点。\n', {
        status: 'ready',
        chunks: 1,
        passages: ['周末几点开门？八点。'],
      }),
    ],
    pairs: [
      {
        id: 'q1',
        kbId: 'kb1',
        question: '退款要多久？',
        answer: '原路退回，一到三个工作日。',
        tags: ['退款'],
      },
    ],
    next: 1,
  }
})
