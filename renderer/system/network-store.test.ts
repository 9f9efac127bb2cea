// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { NetworkStatus } from '../../bridge/records'
import { useNetworkStore } from './network-store'

test('the network is followed from both sides until the window has enough', async () => {
  // Stands in until the store subscribes; from then on it is the store's own listener, and calling
  // it plays a report from the main process.
  let push = (_status: NetworkStatus) => {}
  const unsubscribe = vi.fn()
  const reportOnlineStatus = vi.fn()
  vi.stubGlobal('church', {
    getNetworkStatus: async () => ({ online: true, serverReachable: false }),
    onNetworkStatusChanged: (listener: typeof push) => {
      push = listener
      return unsubscribe
    },
    reportOnlineStatus,
  })
  const status = () => {
    const { online, serverReachable } = useNetworkStore.getState()
    return { online, serverReachable }
  }

  const stop = useNetworkStore.getState().init()
  // The store begins with both values true, so this can't pass before the bridge's answer has
  // arrived.
  await vi.waitFor(() => expect(status()).toEqual({ online: true, serverReachable: false }))
  push({ online: true, serverReachable: true })
  window.dispatchEvent(new Event('offline'))
  expect(status()).toEqual({ online: false, serverReachable: false })
  window.dispatchEvent(new Event('online'))
  // Being online again says nothing about the service: it stays unreachable until the main process
  // reports otherwise.
  expect(status()).toEqual({ online: true, serverReachable: false })
  // The first true is navigator.onLine, reported by init itself; the other two follow the window's
  // events.
  expect(reportOnlineStatus.mock.calls).toEqual([[true], [false], [true]])

  stop()
  window.dispatchEvent(new Event('offline'))
  expect(status().online).toBe(true)
  expect(unsubscribe).toHaveBeenCalledOnce()
})
