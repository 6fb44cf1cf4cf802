import { type AST, RegExpParser } from '@eslint-community/regexpp'
import { workTime } from '../src/shared/testWorkTime.ts'

/** A text that gets longer by repeating one piece. */
interface Attack {
  start: string
  piece: string
  end: string
}

const usualCharacters = ['a', '0', ' ', '-', '\n', '\r', '一', 'A', '_', '/', '.', '\0']
const never = '\0'

const textOf = ({ start, piece, end }: Attack, times: number) => start + piece.repeat(times) + end

function timeOf(pattern: RegExp, text: string, now = () => performance.now()) {
  pattern.lastIndex = 0
  const begin = now()
  text.replace(pattern, '')
  return now() - begin
}

/** The clock on the wall is quicker to read, but what takes long by it may only have waited for a busy machine. */
const shortestTime = (pattern: RegExp, text: string) =>
  Math.min(...Array.from({ length: 5 }, () => timeOf(pattern, text, workTime)))

/** What grows by powers would take for ever with a long text, so short ones come first. */
const few = [16, 24, 40, 200]
const many = 1_600

function isSlow(pattern: RegExp, attack: Attack) {
  const timeWith = (times: number) => shortestTime(pattern, textOf(attack, times))
  if (few.some((times) => timeOf(pattern, textOf(attack, times)) > 10 && timeWith(times) > 10)) return true
  const text = textOf(attack, many)
  const isLong = (time: number) => time >= 0.1 + text.length / 20_000
  if (!isLong(timeOf(pattern, text))) return false
  const time = timeWith(many)
  // Four times the text takes four times as long, or sixteen times when each piece is read again for each piece.
  return isLong(time) && time > 8 * timeWith(many / 4)
}

const childrenOf = (node: AST.Node): AST.Node[] => {
  if (node.type === 'Pattern' || node.type === 'Group' || node.type === 'CapturingGroup')
    return node.alternatives
  if (node.type === 'Assertion' && 'alternatives' in node) return node.alternatives
  if (node.type === 'Alternative' || node.type === 'CharacterClass') return node.elements
  if (node.type === 'CharacterClassRange') return [node.min, node.max]
  return node.type === 'Quantifier' ? [node.element] : []
}

const allNodes = (node: AST.Node): AST.Node[] => [node, ...childrenOf(node).flatMap(allNodes)]

/** Texts that lead an expression to each of its repetitions, and go on there with all that it might take. */
function attacksOn(pattern: RegExp): Attack[] {
  const nodes = allNodes(new RegExpParser().parseLiteral(String(pattern)).pattern)
  const own = nodes.flatMap((node) => (node.type === 'Character' ? String.fromCodePoint(node.value) : []))
  const characters = [...new Set([...usualCharacters, ...own])]

  const exampleOf = (node: AST.Node): string => {
    if (node.type === 'Character') return String.fromCodePoint(node.value)
    if (node.type === 'CharacterSet' || node.type === 'CharacterClass') {
      const one = new RegExp(`^${node.raw}$`, pattern.flags.replace(/[gy]/g, ''))
      return characters.find((character) => one.test(character)) ?? ''
    }
    if (node.type === 'Quantifier') return exampleOf(node.element).repeat(node.min)
    if (node.type === 'Alternative') return node.elements.map(exampleOf).join('')
    if (node.type === 'Group' || node.type === 'CapturingGroup')
      return exampleOf(node.alternatives[0] as AST.Node)
    return node.type === 'Backreference' ? [node.resolved].flat().map(exampleOf).join('') : ''
  }

  const textBefore = (node: AST.Node): string => {
    const { parent } = node
    if (!parent) return ''
    const earlier =
      parent.type === 'Alternative'
        ? parent.elements.slice(0, parent.elements.indexOf(node as AST.Element))
        : []
    return textBefore(parent) + earlier.map(exampleOf).join('')
  }

  const ends = ['', never, characters.join('') + never]
  const repetitions = nodes.filter((node) => node.type === 'Quantifier' && node.max > 50)
  return repetitions.flatMap((node) => {
    const before = textBefore(node)
    const pieces = [exampleOf((node as AST.Quantifier).element), ...characters].filter(Boolean)
    const repeated = pieces.flatMap((piece) => [
      { start: before, piece },
      { start: '', piece: before + piece },
    ])
    return repeated.flatMap((text) => ends.map((end) => ({ ...text, end })))
  })
}

/** The text with which an expression takes far longer than its length explains, if there is one. */
export function slowTextFor(pattern: RegExp) {
  // What is slow is slow each time; on a busy machine anything may be, once.
  const attack = attacksOn(pattern).find((attack) => [1, 2, 3].every(() => isSlow(pattern, attack)))
  return attack && `${JSON.stringify(attack.start)}, then ${JSON.stringify(attack.piece)} again and again`
}
