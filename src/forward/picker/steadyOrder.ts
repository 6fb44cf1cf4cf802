/**
 * Keeps the rows of a list in their places while somebody chooses among them, whatever order they come in later. New
 * ones go to the end.
 */
export function steadyOrder<Row extends { id: string }>() {
  const places = new Map<string, number>()
  return (rows: readonly Row[]): readonly Row[] => {
    for (const { id } of rows) if (!places.has(id)) places.set(id, places.size)
    return [...rows].sort((a, b) => places.get(a.id)! - places.get(b.id)!)
  }
}
