/*
 * Turns Markdown into mdast trees through a few ready-made parsers that differ in grammar and in
 * the transforms run afterwards. Grammars and tree extensions are built once at load. A call first
 * tries longCode, then cuts long lists into pieces, parses each through untangled and
 * readOrdinarySigns, runs the transforms in place and joins the trees. outlineOf is the coarse
 * reading beside it: it finds the blocks, and untangled uses it to see which paragraphs hold too
 * many marks.
 */
import type { Root } from 'mdast'
import { fromMarkdown, type Extension as TreeExtension } from 'mdast-util-from-markdown'
import { combineExtensions } from 'micromark-util-combine-extensions'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import { unified } from 'unified'
import { remarkAutolinkBoundary } from '#shared/text/autolinkBoundary.ts'
import { definitions } from './definitions.ts'
import { formulas } from './formulas.ts'
import { formulasApart } from './formulasApart.ts'
import { listNumbers } from './listNumbers.ts'
import { longCode } from './longCode.ts'
import { joined, listPieces } from './longLists.ts'
import { readOrdinarySigns } from './ordinary.ts'
import { prices } from './prices.ts'
import { remarkDepthLimit } from './remarkDepthLimit.ts'
import { remarkItmsServicesLinks } from './remarkItmsServicesLinks.ts'
import { strikes } from './strikes.ts'
import { untangled } from './tangles.ts'
import { texFormulas } from './texFormulas.ts'

const grammar = () => unified().use(remarkGfm, { singleTilde: false }).use(remarkCjkFriendly)
/**
 * freeze runs the plugins, and only then does data() hold the extensions that they register.
 */
const syntax = grammar().use(remarkMath).freeze().data()

/** Merged once: a reply that streams in is parsed many times a second. */
const everything = combineExtensions([
  ...(syntax.micromarkExtensions ?? []),
  prices,
  formulas,
  texFormulas,
  strikes,
  definitions,
])
/** Where "$" is just money, and a line of "====" no heading. */
const withoutFormulas = combineExtensions([
  ...(grammar().freeze().data().micromarkExtensions ?? []),
  strikes,
  definitions,
  { disable: { null: ['setextUnderline'] } },
])
/**
 * text and disable stand behind the spread, so they replace the merged values instead of adding to
 * them. An empty text drops just the inline constructs that the extensions bring; the parser's own
 * ones have to be switched off by name.
 */
const blocksAlone = {
  ...everything,
  text: {},
  disable: {
    null: [
      'attention',
      'autolink',
      'characterEscape',
      'characterReference',
      'codeText',
      'definition',
      'hardBreakEscape',
      'htmlText',
      'labelEnd',
      'labelStartImage',
      'labelStartLink',
      'mathFlow',
    ],
  },
}
const treeExtensions = [...(syntax.fromMarkdownExtensions ?? []).flat(), listNumbers]
/**
 * The extensions lose all their transforms, among them the search for addresses, which runs over
 * the finished tree.
 */
const withoutAddresses = treeExtensions.map(({ transforms: _, ...rest }: TreeExtension) => rest)

/** The search for addresses that the syntax misses looks behind itself, which Safari can't before 16.4. */
const canSearchAddresses = canCompile('(?<!a)b')

/**
 * The pattern is compiled at run time because an unsupported one, written as a literal, would keep
 * the whole module from loading.
 */
function canCompile(pattern: string) {
  try {
    return Boolean(new RegExp(pattern))
  } catch {
    return false
  }
}

/** The blocks of a text, with their contents as they are written. */
export const outlineOf = (text: string): Root =>
  untangled(text, (source) =>
    fromMarkdown(source, { extensions: [blocksAlone], mdastExtensions: withoutAddresses }),
  )

const parseWith = (extension: typeof everything) => (text: string) =>
  untangled(
    text,
    (source) => {
      const needsSearch = canSearchAddresses && /@|:\/\/|www\./i.test(source)
      const mdastExtensions = needsSearch ? treeExtensions : withoutAddresses
      return readOrdinarySigns(source, (guarded) =>
        fromMarkdown(guarded, { extensions: [extension], mdastExtensions }),
      )
    },
    outlineOf,
  )

type Transform = (tree: Root, source: string) => void

const parse = parseWith(everything)
const parseWords = parseWith(withoutFormulas)
const endAddresses = remarkAutolinkBoundary.call({ parse })
const linkInstalls = remarkItmsServicesLinks()

/** Parts the names from the block that uses them. */
const end = '***\n\n'

/** Reads a block of a text; `names` are definitions that stand elsewhere in it. */
export type Parse = (block: string, names?: string) => Root

const parserOf =
  (parse: (text: string) => Root, ...transforms: Transform[]): Parse =>
  (block, names = '') => {
    const code = longCode(block)
    if (code) return code
    const trees = listPieces(block).map((piece) => {
      const source = names ? names + end + piece : piece
      const tree = parse(source)
      for (const transform of transforms) transform(tree, source)
      // With the names "[a]: /" and the block "see [a]" the tree is definition, thematicBreak,
      // paragraph: the break is at 1, so two nodes go and the paragraph stays. This comes after
      // the transforms, which thus get a tree that still matches its source.
      if (names) tree.children.splice(0, tree.children.findIndex(({ type }) => type === 'thematicBreak') + 1)
      return tree
    })
    return trees.length > 1 ? joined(trees) : trees[0]!
  }

export const parseReply = parserOf(parse, endAddresses, linkInstalls, formulasApart)
export const parsePlainReply = parserOf(parse, endAddresses, formulasApart)
/**
 * The depth limit runs before linkInstalls, so the recursive walk there meets a flat paragraph
 * instead of an overly deep tree.
 */
export const parseChat = parserOf(parse, endAddresses, remarkDepthLimit(), linkInstalls, formulasApart)
/** Without formulas, which would swallow the prices in "$5 和 $6". */
export const parseNote = parserOf(
  parseWords,
  remarkAutolinkBoundary.call({ parse: parseWords }),
  remarkDepthLimit(),
)
