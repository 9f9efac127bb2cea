import { create } from 'zustand'
import type { NetworkStatus } from '../../bridge/records'
import { systemAPI } from './system'

interface NetworkActions {
  /** Follows the network until the function it returns is called. */
  init(): () => void
}

/** Whether anything beyond this window can be had: a platform in the house needs no internet. */
export const isCloudThere = ({ online, serverReachable }: NetworkStatus) => online || serverReachable

/** Whether the computer is online and the web service answers. */
export const useNetworkStore = create<NetworkStatus & NetworkActions>()((set) => {
  const take = ({ online, serverReachable }: NetworkStatus) => set({ online, serverReachable })

  return {
    online: true,
    serverReachable: true,

    init: () => {
      systemAPI.getNetworkStatus().then(take, (error) => {
        console.error('The network status is unknown', error)
      })
      const unsubscribe = systemAPI.onNetworkStatusChanged(take)

      // Whether the service can be reached again is found out by the main process, which then reports it.
      const goOnline = () => {
        systemAPI.reportOnlineStatus(true)
        set({ online: true })
      }
      const goOffline = () => {
        systemAPI.reportOnlineStatus(false)
        set({ online: false, serverReachable: false })
      }
      window.addEventListener('online', goOnline)
      window.addEventListener('offline', goOffline)
      systemAPI.reportOnlineStatus(navigator.onLine)

      return () => {
        unsubscribe()
        window.removeEventListener('online', goOnline)
        window.removeEventListener('offline', goOffline)
      }
    },
  }
})
