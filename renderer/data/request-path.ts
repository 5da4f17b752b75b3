export { requestPath } from '#common/request-path.ts'
