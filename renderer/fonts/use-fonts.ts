import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { FontImportResult, FontInfo } from '../../bridge/records'
import { fontsAPI } from '../system/fonts'
import { announceFontChange, writeFontFaces } from './font-faces'

/** The fonts from all sources, and what the operator can do with them. */
export function useFonts() {
  const [fonts, setFonts] = useState<readonly FontInfo[]>([])
  const [loading, setLoading] = useState(true)
  const [search, setSearch] = useState('')
  const [fontFacesCss, setFontFacesCss] = useState('')
  const latestLoad = useRef(0)
  const isChoosing = useRef(false)

  const reload = useCallback(async () => {
    latestLoad.current += 1
    const load = latestLoad.current
    const lists = Promise.all([
      fontsAPI.getSystemFonts(),
      fontsAPI.getCustomFonts(),
      fontsAPI.getGoogleFonts(),
    ])
    // The list is of use without the faces: its fonts are then drawn in the program's own.
    const faces = fontsAPI.getCustomFontFaces().catch(() => [])
    try {
      const loaded = await lists
      if (load === latestLoad.current) setFonts(loaded.flat())
    } catch (error) {
      console.error('Failed to load fonts:', error)
    }
    setLoading(false)
    const rules = await faces
    if (load === latestLoad.current) setFontFacesCss(rules.join('\n'))
  }, [])

  useEffect(() => {
    reload()
  }, [reload])

  useEffect(() => {
    if (fontFacesCss) writeFontFaces(fontFacesCss)
  }, [fontFacesCss])

  const filteredFonts = useMemo(() => {
    const wanted = search.toLowerCase()
    return fonts.filter(({ family, label }) => `${family}\n${label}`.toLowerCase().includes(wanted))
  }, [fonts, search])

  /** Shows here, and on the outputs, what has just come or gone. */
  const refresh = async () => {
    await reload()
    announceFontChange()
  }

  /** Answers nothing when no file was chosen. */
  const importFont = async (): Promise<FontImportResult | null> => {
    // The system's dialog doesn't keep a second click away from the button.
    if (isChoosing.current) return null
    isChoosing.current = true
    const path = await fontsAPI.selectFontFile().finally(() => {
      isChoosing.current = false
    })
    if (!path) return null
    const result = await fontsAPI.importCustomFont(path)
    if (result.success) await refresh()
    return result
  }

  const deleteFont = async (family: string): Promise<boolean> => {
    const isDeleted = await fontsAPI.deleteCustomFont(family)
    if (isDeleted) await refresh()
    return isDeleted
  }

  const downloadGoogleFont = async (family: string): Promise<boolean> => {
    const isDownloaded = await fontsAPI.downloadGoogleFont(family)
    if (isDownloaded) await refresh()
    return isDownloaded
  }

  /** Shown at once; taken back when it can't be stored. */
  const setFavorite = async (family: string, isFavorite: boolean): Promise<void> => {
    const mark = (flag: boolean) =>
      setFonts((current) =>
        current.map((font) =>
          font.family.toLowerCase() === family.toLowerCase() ? { ...font, isFavorite: flag } : font,
        ),
      )
    mark(isFavorite)
    const isStored = await fontsAPI.setFavorite(family, isFavorite).catch(() => false)
    if (!isStored) mark(!isFavorite)
  }

  return {
    fonts,
    loading,
    search,
    setSearch,
    filteredFonts,
    reload,
    importFont,
    deleteFont,
    setFavorite,
    downloadGoogleFont,
    fontFacesCss,
  }
}
