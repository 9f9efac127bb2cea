/*
 * Starts the connection as the app mounts, ends it through the returned cleanup, and shows the
 * page that the store's connection state calls for.
 */
import { useEffect } from 'react'
import { startConnection } from './connection'
import { DisplayPage } from './display/DisplayPage'
import { ConnectingPage, DisconnectedPage, ErrorPage } from './pages/ConnectionPages'
import { HostPage } from './pages/HostPage'
import { PasswordPage } from './pages/PasswordPage'
import { keepView, usePhone } from './phone-store'

const PAGES = {
  host_selection: HostPage,
  connecting: ConnectingPage,
  auth_required: PasswordPage,
  connected: DisplayPage,
  disconnected: DisconnectedPage,
  error: ErrorPage,
}

export function App() {
  useEffect(startConnection, [])
  useEffect(keepView, [])
  // Whoever has joined keeps the display through 'connecting' and 'disconnected'.
  const Page = PAGES[usePhone(({ connection, isJoined }) => (isJoined ? 'connected' : connection))]
  return <Page />
}
