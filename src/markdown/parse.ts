/*
 * Turns Markdown into an mdast tree, in three variants that differ in what they do to the finished
 * tree. The plugins are run once through unified just to collect their extensions; each text then
 * goes straight to fromMarkdown. After that the transforms of the variant change the tree in
 * place, in the order given.
 */
import type { Root } from 'mdast'
import { fromMarkdown, type Extension as TreeExtension } from 'mdast-util-from-markdown'
import { combineExtensions } from 'micromark-util-combine-extensions'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import { unified } from 'unified'
import { remarkAutolinkBoundary } from '#shared/text/autolinkBoundary.ts'
import { remarkDepthLimit } from './remarkDepthLimit.ts'
import { remarkItmsServicesLinks } from './remarkItmsServicesLinks.ts'

const syntax = unified()
  .use(remarkGfm, { singleTilde: false })
  .use(remarkCjkFriendly)
  .use(remarkMath)
  .freeze()
  .data()

/** Merged once: a reply that streams in is parsed many times a second. */
const extensions = [combineExtensions(syntax.micromarkExtensions ?? [])]
const treeExtensions = (syntax.fromMarkdownExtensions ?? []).flat()
/**
 * The transforms of an extension run over the finished tree, and the search for bare addresses is
 * one of them. Without them the syntax still reads what it recognises by itself.
 */
const withoutAddresses = treeExtensions.map(({ transforms: _, ...rest }: TreeExtension) => rest)

/** The search for addresses that the syntax misses looks behind itself, which Safari can't before 16.4. */
const canSearchAddresses = canCompile('(?<!a)b')

function canCompile(pattern: string) {
  try {
    return Boolean(new RegExp(pattern))
  } catch {
    // An engine that doesn't know the syntax throws from the constructor, which here means no.
    return false
  }
}

function parse(source: string): Root {
  const needsSearch = canSearchAddresses && /@|:\/\/|www\./i.test(source)
  const mdastExtensions = needsSearch ? treeExtensions : withoutAddresses
  return fromMarkdown(source, { extensions, mdastExtensions })
}

type Transform = (tree: Root, source: string) => void

/**
 * The plugin expects a processor as its "this"; an object with this parse is enough, and has it
 * parse by the same rules.
 */
const endAddresses = remarkAutolinkBoundary.call({ parse })
const linkInstalls = remarkItmsServicesLinks()

const parserOf =
  (...transforms: Transform[]) =>
  (source: string) => {
    const tree = parse(source)
    for (const transform of transforms) transform(tree, source)
    return tree
  }

export const parseReply = parserOf(endAddresses, linkInstalls)
export const parsePlainReply = parserOf(endAddresses)
export const parseChat = parserOf(endAddresses, remarkDepthLimit(), linkInstalls)
