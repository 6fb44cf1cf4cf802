/*
 * Answers the kb.* calls to a computer. Each method checks its parameters, looks up its row in the
 * state that knowledgeOf keeps for that computer, and changes it in place or replaces the list.
 * Libraries, documents and pairs lie in flat lists, joined by kbId. Reading a document takes time
 * and goes on after the call is answered, so callers follow it by asking for kb.docs again.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { type Call, type Methods, Refusal, world } from '../../computer/method.ts'
import { count, flag, listOf, optional, params, ShapeError, text } from '../../core/shape.ts'
import { type KnowledgeDocument, knowledgeOf } from './state.ts'

const kinds = ['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'md', 'txt']
const longestName = 24

/**
 * Gives the row itself and not a copy, so callers such as kb.rename change the state through it.
 * Some call it only for the refusal that an unknown id brings.
 */
const found = <Row extends { id: string }>(rows: readonly Row[], id: string) => {
  const row = rows.find((candidate) => candidate.id === id)
  if (!row) throw new Refusal(`没有这个条目: ${id}`)
  return row
}

/**
 * A name of blanks alone is refused, and so is one of 25 characters. Blanks around a name count
 * towards its length and are kept.
 */
const checkName = (name: string) => {
  if (!name.trim() || name.length > longestName)
    throw new ShapeError(`a name has 1 to ${longestName} characters`)
}

/** The row that a command names by its id alone. */
const named = (call: Call) => params(call, { id: text, world }).id

/** What a file says, page by page. */
function textsOf(name: string, bytes: Buffer) {
  if (!name.endsWith('.pdf')) return [bytes.toString()]
  // Read as latin1, each byte is one character, so the pattern can run over binary data. Each hex
  // string before Tj becomes one text. It holds UTF-16 with the high byte first, while Node
  // decodes the low byte first, hence the swap: 4f60 becomes the bytes 60 4f and reads as 你. An
  // odd number of bytes would make swap16 throw.
  return [...bytes.toString('latin1').matchAll(/<([0-9a-f]+)> Tj/g)].map(([, hex]) =>
    Buffer.from(hex!, 'hex').swap16().toString('utf16le'),
  )
}

/**
 * Callers don't wait for this. The part before the first await runs within their call, so the
 * document already counts as parsing when they answer. The old passages stay, and can be found,
 * until the new ones replace them.
 */
async function parse(computer: Computer, document: KnowledgeDocument) {
  document.status = 'parsing'
  delete document.error
  await computer.clock.wait(6000)
  const passages = textsOf(document.filename, filesOf(computer).read(document.path)).filter(Boolean)
  // Empty texts are gone by now, so a file without any words is ready with no passages, and still
  // counts as one page.
  Object.assign(document, { status: 'ready', passages, pages: Math.max(1, passages.length) })
}

/**
 * A pair counts as one passage, beside those of the documents. The starter library kb1 has three
 * passages and one pair, which makes 4.
 */
const passagesIn = (computer: Computer, kbId: string) => {
  const { documents, pairs } = knowledgeOf(computer)
  const own = documents.filter((document) => document.kbId === kbId)
  return own.reduce(
    (sum, { passages }) => sum + passages.length,
    pairs.filter((pair) => pair.kbId === kbId).length,
  )
}

/** Libraries of documents and questions with their answers, from which AI colleagues learn. */
export const knowledgeMethods: Methods = {
  'kb.list': (call) => {
    params(call, { world })
    const { libraries, documents, pairs } = knowledgeOf(call.computer)
    return {
      libraries: libraries.map(({ id, name, semantic }) => ({
        id,
        name,
        semantic,
        docCount: documents.filter(({ kbId }) => kbId === id).length,
        qaCount: pairs.filter(({ kbId }) => kbId === id).length,
      })),
      inboxDir: filesOf(call.computer).inHome('.pemberlo/inbox'),
    }
  },

  'kb.create': (call) => {
    const { name } = params(call, { name: text, world })
    checkName(name)
    const knowledge = knowledgeOf(call.computer)
    // One counter serves libraries, documents and pairs, so a number isn't used twice: after
    // kb-new-1, a document becomes d-new-2.
    const library = { id: `kb-new-${knowledge.next++}`, name, semantic: false, embedded: 0 }
    knowledge.libraries.push(library)
    return { id: library.id }
  },

  'kb.rename': (call) => {
    const { id, name } = params(call, { id: text, name: text, world })
    checkName(name)
    found(knowledgeOf(call.computer).libraries, id).name = name
    return {}
  },

  'kb.delete': (call) => {
    const id = named(call)
    const knowledge = knowledgeOf(call.computer)
    found(knowledge.libraries, id)
    // What belongs to the library goes with it, or its rows would stay behind under an id that
    // nobody can list. The lists are replaced rather than shortened, so one taken out of the state
    // earlier still holds the old rows.
    knowledge.libraries = knowledge.libraries.filter((library) => library.id !== id)
    knowledge.documents = knowledge.documents.filter(({ kbId }) => kbId !== id)
    knowledge.pairs = knowledge.pairs.filter(({ kbId }) => kbId !== id)
    return {}
  },

  'kb.semantic': (call) => {
    const { id, on } = params(call, { id: text, on: flag, world })
    const library = found(knowledgeOf(call.computer).libraries, id)
    // Switching either way starts the count again from nothing.
    Object.assign(library, { semantic: on, embedded: 0 })
    return {}
  },

  'kb.embedStatus': (call) => {
    const library = found(knowledgeOf(call.computer).libraries, named(call))
    const total = passagesIn(call.computer, library.id)
    const done = library.embedded
    // Being asked is what moves the work on, by three passages a call. The answer tells the state
    // before that step: with a total of 4, three calls report 0, 3 and 4 done, and only the third
    // says that nothing is running.
    library.embedded = Math.min(total, done + 3)
    return { configured: true, running: done < total, done, total }
  },

  'kb.docs': (call) => {
    const { kbId } = params(call, { kbId: text, world })
    const { libraries, documents } = knowledgeOf(call.computer)
    found(libraries, kbId)
    return {
      docs: documents
        .filter((document) => document.kbId === kbId)
        .map(({ kbId, path, passages, ...shown }) => shown),
      features: {
        relativePaths: true,
        autoPdfOcr: false,
        autoOfficeOcr: false,
        supportedDocKinds: kinds,
      },
      environment: { status: 'ready' },
    }
  },

  'kb.docAdd': (call) => {
    const { kbId, path, relativePath } = params(call, {
      kbId: text,
      path: text,
      relativePath: optional(text),
      world,
    })
    const knowledge = knowledgeOf(call.computer)
    const files = filesOf(call.computer)
    found(knowledge.libraries, kbId)
    // The content isn't needed yet. If the file can't be read, the call fails here, before a
    // number is taken or anything is written.
    files.read(path)
    // An empty part is refused like the dots, so a leading slash, as in "/a.md", and a double one,
    // as in "a//b.md", don't pass.
    if (relativePath?.split('/').some((part) => !part.trim() || part === '.' || part === '..'))
      throw new ShapeError('params.relativePath must stay inside the library')
    // The last part of the relative path wins over the file's own name: "x/y/z.md" gives "z.md".
    const filename = relativePath?.split('/').at(-1) ?? files.name(path)
    if (!kinds.some((kind) => filename.toLowerCase().endsWith(`.${kind}`)))
      throw new ShapeError(`${filename} is of no kind that this computer takes`)
    const id = `d-new-${knowledge.next++}`
    // A folder for each id keeps two documents of the same name apart. The file is moved, not
    // copied, and the original is deleted only after the new one is written.
    const kept = files.inHome(`.pemberlo/knowledge/${id}/${filename}`)
    files.write(kept, files.read(path))
    files.delete(path)
    const document: KnowledgeDocument = {
      id,
      kbId,
      filename,
      ...(relativePath && { relativePath }),
      status: 'parsing',
      path: kept,
      passages: [],
    }
    knowledge.documents.push(document)
    void parse(call.computer, document)
    return { id: document.id }
  },

  'kb.docOriginal': (call) => {
    const { id } = params(call, { kbId: text, id: text, world })
    const { path, filename } = found(knowledgeOf(call.computer).documents, id)
    return { path, filename }
  },

  'kb.docDelete': (call) => {
    const id = named(call)
    const knowledge = knowledgeOf(call.computer)
    found(knowledge.documents, id)
    knowledge.documents = knowledge.documents.filter((document) => document.id !== id)
    return {}
  },

  'kb.docRetry': (call) => {
    // The same document is read again from the kept file, so its id and place in the list don't
    // change.
    void parse(call.computer, found(knowledgeOf(call.computer).documents, named(call)))
    return {}
  },

  'kb.docOcr': (call) => {
    void parse(call.computer, found(knowledgeOf(call.computer).documents, named(call)))
    return {}
  },

  'kb.prepareEnv': (call) => {
    params(call, { world })
    return {}
  },

  'kb.qaList': (call) => {
    // An unknown library gives an empty list here, where kb.docs refuses it.
    const { kbId } = params(call, { kbId: text, world })
    const { pairs } = knowledgeOf(call.computer)
    return { qa: pairs.filter((pair) => pair.kbId === kbId).map(({ kbId, ...shown }) => shown) }
  },

  'kb.qaAdd': (call) => {
    const { kbId, question, answer } = params(call, { kbId: text, question: text, answer: text, world })
    const knowledge = knowledgeOf(call.computer)
    found(knowledge.libraries, kbId)
    knowledge.pairs.push({ id: `q-new-${knowledge.next++}`, kbId, question, answer, tags: [] })
    return {}
  },

  'kb.qaUpdate': (call) => {
    // The id and world are taken out so that they aren't written onto the pair. The other three
    // fields are required, so an update replaces question, answer and tags together.
    const {
      id,
      world: _,
      ...changed
    } = params(call, {
      id: text,
      question: text,
      answer: text,
      tags: listOf(text),
      world,
    })
    Object.assign(found(knowledgeOf(call.computer).pairs, id), changed)
    return {}
  },

  'kb.qaDelete': (call) => {
    const id = named(call)
    const knowledge = knowledgeOf(call.computer)
    found(knowledge.pairs, id)
    knowledge.pairs = knowledge.pairs.filter((pair) => pair.id !== id)
    return {}
  },

  'kb.search': (call) => {
    const { kbId, query, limit } = params(call, { kbId: text, query: text, limit: count, world })
    const { pairs, documents } = knowledgeOf(call.computer)
    const isHit = (words: string) => words.toLowerCase().includes(query.toLowerCase())
    const answers = pairs
      .filter((pair) => pair.kbId === kbId && isHit(pair.question + pair.answer))
      .map(({ question, answer }) => ({ kind: 'qa', question, text: answer }))
    // Hits are picked within flatMap and not by a filter before it, because the page is told from
    // the passage's index: index 0 is page 1.
    const passages = documents
      .filter((document) => document.kbId === kbId)
      .flatMap(({ passages, filename, relativePath }) =>
        passages.flatMap((passage, at) =>
          isHit(passage)
            ? { kind: 'doc', text: passage, filename, relativePath, loc: `第 ${at + 1} 页` }
            : [],
        ),
      )
    // Answers come first, so a small limit drops passages before it drops answers.
    return { hits: [...answers, ...passages].slice(0, limit) }
  },
}
