import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** These play what every room has, one after the other, and take far longer than their size tells. */
const isLong = ({ moduleId }: TestSpecification) => /\/(everyRoom|desktop\/session)\//.test(moduleId)

/** Whatever takes long begins first: at the end nothing is waited for while most processors rest. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files)
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))]
  }
}
