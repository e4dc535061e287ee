import { networkInterfaces } from 'node:os'
import type { Context } from './context'

/** A machine gives itself an address that begins so while its router is away. */
const MADE_UP = '169.254.'

const addressesAt = (port: number) =>
  Object.entries(networkInterfaces()).flatMap(([network, addresses = []]) =>
    addresses
      .filter(
        ({ family, internal, address }) => family === 'IPv4' && !internal && !address.startsWith(MADE_UP),
      )
      .map(({ address }) => `http://${address}:${port} (${network})`),
  )

/** Where phones find the system. The machine may be up before its network, whose router may name it anew later. */
export function tellAddresses({ settings, tell }: Pick<Context, 'settings' | 'tell'>) {
  const { host, port, publicUrl } = settings
  const open = (address: string) => tell(`The farm app is open at ${address}`)
  if (publicUrl) return open(publicUrl)
  if (!['0.0.0.0', '::'].includes(host))
    return open(`http://${host.includes(':') ? `[${host}]` : host}:${port}`)
  let told = ''
  function look() {
    const found = addressesAt(port).join(', ')
    if (!found || found === told) return
    told = found
    open(found)
  }
  look()
  if (!told) tell('This machine is in no network yet. Its address will stand here as soon as it has one.')
  setInterval(look, 5000).unref()
}
