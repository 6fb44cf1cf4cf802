/** Families whose names begin so, each with a drawing of its own. */
const families = [
  /^qwen/i,
  /^deepseek/i,
  /^(glm|zhipu)/i,
  /^(step|kimi)/i,
  /^(gpt|gemini)/i,
  /^(opus|claude|sonnet|haiku)/i,
]

/** The number of a model's drawing; a model of no known family always gets the same one, too. */
export function modelSceneGlyph(modelKey: string) {
  const family = families.findIndex((name) => name.test(modelKey))
  if (family >= 0) return family
  let hash = 0
  for (const character of modelKey) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0
  return hash % families.length
}
