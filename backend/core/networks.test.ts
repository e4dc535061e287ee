/*
 * Runs `tellAddresses` on fake timers against a mocked interface list and collects the lines it
 * tells. Fake timers must be on before the call, as its `setInterval` is to run on them.
 */
import { networkInterfaces } from 'node:os'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Settings } from './context'
import { tellAddresses } from './networks'

vi.mock('node:os', () => ({ networkInterfaces: vi.fn() }))

it('a machine that is up before its router tells its address once it has one, and again when it changes', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const told: string[] = []
  const networkWith = (address?: string) =>
    vi.mocked(networkInterfaces).mockReturnValue({
      lo: [{ family: 'IPv4', internal: true, address: '127.0.0.1' }],
      ...(address && { wlan0: [{ family: 'IPv4', internal: false, address }] }),
    } as never)

  networkWith('169.254.7.7')
  tellAddresses({
    settings: { host: '0.0.0.0', port: 8300, publicUrl: '' } as Settings,
    tell: line => told.push(line),
  })
  // `splice(0)` also empties the list, so the last check sees later lines only.
  expect(told.splice(0)).toEqual([expect.stringContaining('in no network yet')])
  // Each round spans two looks, 5 seconds apart. Losing the address tells nothing, and neither
  // does the same one coming back: four rounds give two lines.
  for (const address of ['192.168.1.5', undefined, '192.168.1.5', '192.168.1.6']) {
    networkWith(address)
    vi.advanceTimersByTime(10_000)
  }
  expect(told).toEqual([
    'The farm app is open at http://192.168.1.5:8300 (wlan0)',
    'The farm app is open at http://192.168.1.6:8300 (wlan0)',
  ])
})
