import { withoutSlash } from '#common/request-path.ts'

/** Where the services live. All but the API base come from the service configuration; each may be empty. */
export type ServiceAddresses = {
  api: string
  functions: string
  runtime: string
  attachmentUpload: string
  browser: string
  /** Speech-to-text. */
  voiceProxy: string
  backend: string
  /** The hosted backend's public client key. */
  publicKey: string
}

/** Reads the answer of GET /config. */
export function readServiceAddresses(api: string, config: unknown): ServiceAddresses {
  const text = (name: string) => {
    const value = (config as Record<string, unknown> | null)?.[name]
    return typeof value === 'string' ? value : ''
  }
  const functions = text('functions_url')
  const backend = text('supabase_url')
  return {
    api,
    functions,
    runtime: text('runtime_url'),
    attachmentUpload: text('attachment_upload_url'),
    browser: text('browser_service_url'),
    voiceProxy: `${functions || `${backend}/functions/v1`}/provider-proxy/deepgram/v1/listen`,
    backend,
    publicKey: text('supabase_anon_key'),
  }
}

const cloudComputerRoutes =
  /^(GET \/bots\/[^/]+\/computer\/status|POST \/bots\/[^/]+\/computer\/(connect|view)|POST \/computer\/(disconnect|viewer))$/

/** The address of an application-API request: the browser service has the cloud-computer routes, if there is one. */
export function browserApiUrl(base: string, browser: string, path: string, method: string) {
  const isCloudComputer = cloudComputerRoutes.test(`${method} ${path.split('?', 1)[0]}`)
  return (browser && isCloudComputer ? withoutSlash(browser) : base) + path
}

export function requestAddress(addresses: ServiceAddresses, path: string, method: string) {
  if (addresses.functions) {
    if (method === 'POST' && path === '/account/initialize') return `${addresses.functions}/provision-user`
    if (method === 'DELETE' && path === '/account') return `${addresses.functions}/deprovision-user`
  }
  return browserApiUrl(addresses.api, addresses.browser, path, method)
}
