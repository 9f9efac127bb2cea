/*
 * Checks how the program finds out whether .qz files open with it, how it repairs that, and how
 * the output of the registry tool is read. A map stands in for the registry, so the tests run on
 * any system and change nothing on it; each test fills in the entries it needs, and the map is
 * emptied afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkQzFileAssociation, fixQzFileAssociation } from './file-association'
import { parseRegistryValue } from './windows-registry'

const { app, registry } = vi.hoisted(() => ({
  app: { isPackaged: true },
  registry: new Map<string, string>(),
}))

vi.mock('../shell', () => ({ app, shell: { openExternal: async () => {} } }))
// The rest of the module stays real, since parseRegistryValue is tested below.
vi.mock('./windows-registry', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  queryRegistryDefaultValue: async (key: string) => registry.get(key) ?? null,
  // A named value lies in the map under its key, a space and its name; userChoice below is written
  // that way.
  queryRegistryNamedValue: async (key: string, name: string) => registry.get(`${key} ${name}`) ?? null,
  upsertRegistryString: async (key: string, value: string) => void registry.set(key, value),
}))

const userChoice =
  'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\FileExts\\.qz\\UserChoice ProgId'

beforeEach(() => {
  const execPath = 'C:\\Program Files\\Selvane\\Selvane.exe'
  vi.stubGlobal(
    'process',
    Object.create(process, { platform: { value: 'win32' }, execPath: { value: execPath } }),
  )
})
afterEach(() => {
  registry.clear()
  vi.unstubAllGlobals()
})

// Paths must match regardless of letter case, and the user's choice outranks a class that does
// point to this program.
test.each([
  ['nothing registered', {}, 'not-found', false],
  [
    'registered for everybody, in another letter case',
    { 'HKCR\\.qz': 'Qz', 'HKCR\\Qz\\shell\\open\\command': '"c:\\program files\\SELVANE\\selvane.exe" "%1"' },
    'classRoot',
    true,
  ],
  [
    'the user chose another program',
    {
      [userChoice]: 'Other',
      'HKCR\\Other\\shell\\open\\command': '"C:\\other.exe" "%1"',
      'HKCR\\.qz': 'Selvane.qz',
      'HKCR\\Selvane.qz\\shell\\open\\command': '"C:\\Program Files\\Selvane\\Selvane.exe" "%1"',
    },
    'userChoice',
    false,
  ],
])('the association is found with %s', async (_case, values, source, associated) => {
  for (const [key, value] of Object.entries(values)) registry.set(key, value)
  expect(await checkQzFileAssociation()).toMatchObject({ supported: true, source, associated })
})

test('the repair registers the program, unless the user chose another one', async () => {
  // Windows shows the current user's classes among everybody's.
  registry.set('HKCR\\.qz', 'Selvane.qz')
  // The map doesn't merge the user's classes into HKCR by itself, so the entry above is set by
  // hand.
  expect(await fixQzFileAssociation()).toMatchObject({ success: true, openedSystemSettings: false })
  expect(registry.get('HKCU\\Software\\Classes\\Selvane.qz\\shell\\open\\command')).toBe(
    '"C:\\Program Files\\Selvane\\Selvane.exe" "%1"',
  )

  // The registration from the first repair is still there; the user's choice alone makes the
  // second one fail.
  registry.set(userChoice, 'Other')
  expect(await fixQzFileAssociation()).toMatchObject({
    success: false,
    requiresManualAction: true,
    openedSystemSettings: true,
  })
})

// The label of the default value depends on the language of Windows, so it can't be searched for
// by name. Quotes belong to the value, spaces at its end don't, and an empty value counts as none.
test.each([
  ['\r\nHKEY_CLASSES_ROOT\\.qz\r\n    (Default)    REG_SZ    Selvane.qz\r\n\r\n', 'Selvane.qz'],
  ['    (默认)    REG_EXPAND_SZ    "C:\\a b\\c.exe" "%1"  ', '"C:\\a b\\c.exe" "%1"'],
  ['    (Default)    REG_SZ    \r\n', null],
  ['ERROR: The system was unable to find the specified registry key or value.', null],
])('the registry tool printed %j', (output, value) => {
  expect(parseRegistryValue(output)).toBe(value)
})
