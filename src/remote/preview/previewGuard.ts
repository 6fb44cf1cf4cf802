/** Only whoever knows the guard gets anything of the phone's proxy. The page that is shown needn't know it. */
export const previewGuardName = 'tovrguard'
const parameter = `__${previewGuardName}`

export const withGuard = (path: string, guard: string) =>
  withoutGuard(path).replace(
    /^([^?#]*)(\?[^#]*)?/,
    (_, page: string, query = '') =>
      `${page}${query.length > 1 ? `${query}&` : '?'}${parameter}=${encodeURIComponent(guard)}`,
  )

export const withoutGuard = (url: string) =>
  url.replace(new RegExp(`([?&])${parameter}=[^&#]*(&?)`), (_, before: string, after: string) =>
    after ? before : '',
  )
