import type { combineExtensions } from 'micromark-util-combine-extensions'

declare module 'micromark-util-types' {
  interface TokenTypeMap {
    mathFlow: 'mathFlow'
    mathFlowFence: 'mathFlowFence'
    mathFlowValue: 'mathFlowValue'
    mathText: 'mathText'
    mathTextData: 'mathTextData'
    mathTextSequence: 'mathTextSequence'
  }
}

/** What adds to the grammar of Markdown. */
export type Syntax = Parameters<typeof combineExtensions>[0][number]
export type Construct = Exclude<NonNullable<NonNullable<Syntax['text']>[number]>, unknown[]>
export type Tokenizer = Construct['tokenize']
export type State = ReturnType<Tokenizer>
/** A character; line ends and tabs are negative, and null is the end. */
export type Code = Parameters<State>[0]
