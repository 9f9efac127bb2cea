/**
 * Lets the page open without the computer, where the browser allows it: on a plain address of the local network most
 * don't, and the page works all the same.
 */
export function registerServiceWorker(): void {
  if (!('serviceWorker' in navigator)) return
  window.addEventListener('load', async () => {
    try {
      const registration = await navigator.serviceWorker.register('/sw.js', { scope: '/' })
      console.log('[PWA] Service Worker 注册成功:', registration.scope)
      registration.addEventListener('updatefound', () => announceUpdate(registration.installing))
    } catch (error) {
      console.error('[PWA] Service Worker 注册失败:', error)
    }
  })
}

function announceUpdate(worker: ServiceWorker | null): void {
  worker?.addEventListener('statechange', () => {
    if (worker.state === 'installed' && navigator.serviceWorker.controller) {
      console.log('[PWA] 新版本可用，刷新页面后生效')
    }
  })
}
