/*
 * Builds the app's Markdown parsers from one shared plugin chain: replies, plain replies and chat
 * differ only in what is added at its end. Each one parses the source and then runs the plugins
 * over the tree.
 */
import type { Root } from 'mdast'
import remarkCjkFriendly from 'remark-cjk-friendly'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import remarkParse from 'remark-parse'
import { type Processor, unified } from 'unified'
import { remarkAutolinkBoundary } from '#shared/text/autolinkBoundary.ts'
import { remarkDepthLimit } from './remarkDepthLimit.ts'
import { remarkItmsServicesLinks } from './remarkItmsServicesLinks.ts'

/**
 * Gives a new processor at each call, since use() changes the one it is called on.
 */
const common = () =>
  unified()
    .use(remarkParse)
    .use(remarkGfm, { singleTilde: false })
    .use(remarkCjkFriendly)
    .use(remarkMath)
    .use(remarkAutolinkBoundary)

/**
 * runSync throws when a plugin works asynchronously, so only synchronous ones can join a chain.
 */
const parserOf = (processor: Processor<Root>) => (source: string) =>
  processor.runSync(processor.parse(source), source) as Root

export const parseReply = parserOf(common().use(remarkItmsServicesLinks).freeze())
export const parsePlainReply = parserOf(common().freeze())
export const parseChat = parserOf(common().use(remarkDepthLimit).use(remarkItmsServicesLinks).freeze())
