/*
 * Asks a language model to rank the ticked songs against a theme and gathers the answer as it
 * streams in. Each question gets its own id; the full lyrics are fetched, and the chunks with that
 * id are joined. A ref holds the id that is still wanted and decides whether anything may reach
 * the state, so an abandoned question can run to its end unnoticed.
 */
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SongDetail, SongInfo } from '../../../bridge/records'
import { getAIProviderForFeature } from '../../settings/ai/providers'
import { aiAPI } from '../../system/ai'
import { songAPI } from '../../system/song'

/** Of each song; ten whole ones would be more than some models read. */
const LONGEST_LYRICS = 300

/**
 * The instructions stay Chinese in any interface language; just the language asked for in the
 * answer changes.
 */
const systemText = (
  answerIn: string,
) => `你是一位经验丰富的敬拜选歌顾问。用户会提供一组候选诗歌和一个敬拜主题/意图描述。请你：
1. 分析每首候选诗歌与主题的契合度
2. 给出推荐排序，说明推荐理由
3. 如有不太合适的歌曲也请指出原因
4. 如果可以，建议一个合适的诗歌演唱顺序

请用简洁清晰的${answerIn}回答。`

export function writeAdviceQuestion(theme: string, songs: readonly SongDetail[]): string {
  const entries = songs.map(({ title, artistName, lyrics }, index) => {
    const words = lyrics.length > LONGEST_LYRICS ? `${lyrics.slice(0, LONGEST_LYRICS)}...` : lyrics
    return `${index + 1}. 《${title}》（${artistName || '未知'}）\n${words}`
  })
  return [
    `敬拜主题/意图：${theme || '（未指定，请根据歌曲内容分析共同主题）'}`,
    '候选诗歌列表：',
    ...entries,
  ].join('\n\n')
}

/**
 * Counts for the whole module, so that two components with this hook don't share an id:
 * song-advice-1 is followed by song-advice-2.
 */
let questionCount = 0

/** What a language model says about the ticked songs, as it is written. */
export function useSongAdvice(songs: readonly SongInfo[]) {
  const { t, i18n } = useTranslation('editor')
  const [theme, setTheme] = useState('')
  const [text, setText] = useState('')
  const [isRunning, setRunning] = useState(false)
  /** The id of the question whose answer is still wanted. A model writes on for one that was given up. */
  const wanted = useRef<string>(null)

  const ask = async () => {
    const provider = getAIProviderForFeature('sermon')
    // A single song leaves nothing to rank.
    if (!provider || songs.length < 2) return
    questionCount += 1
    const requestId = `song-advice-${questionCount}`
    const isWanted = () => wanted.current === requestId
    wanted.current = requestId
    setRunning(true)
    setText('')

    let answer = ''
    // Subscribed before the request goes out, so that no early chunk is missed. Chunks with
    // another id are passed over.
    const stopListening = aiAPI.onSermonChatStream((chunk) => {
      if (chunk.requestId !== requestId || chunk.type !== 'delta' || !chunk.content) return
      answer += chunk.content
      if (isWanted()) setText(answer)
    })
    const request = async () => {
      // Promise.all keeps the order, so the numbers in the question follow the order of ticking. A
      // detail that is null is left out below, while one rejected call fails the whole request.
      const details = await Promise.all(songs.map(({ id }) => songAPI.getDetail(id)))
      const { apiKey, baseUrl, model } = provider.config
      await aiAPI.sermonChat({
        messages: [
          { role: 'system', content: systemText(i18n.language === 'en' ? '英文' : '中文') },
          {
            role: 'user',
            content: writeAdviceQuestion(
              theme,
              details.filter((song) => song !== null),
            ),
          },
        ],
        providerId: provider.id,
        apiKey,
        baseUrl,
        model,
        requestId,
      })
    }
    // Success and failure both become a translation key, so a rejected request doesn't skip the
    // clean-up below. The key is shown when no text came; after a failure midway, the part already
    // written stays.
    const explanation = await request().then(
      () => 'aiNoResult' as const,
      () => 'aiRequestFailed' as const,
    )
    stopListening()
    if (!isWanted()) return
    if (!answer) setText(t(`songSelector.${explanation}`))
    setRunning(false)
  }

  return {
    theme,
    setTheme,
    text,
    isRunning,
    ask,
    clearText: () => setText(''),
    /** Nobody reads it any more. */
    abandon() {
      // From here on isWanted is false for the running question, so neither its chunks nor its end
      // touch the state.
      wanted.current = null
      setRunning(false)
      setTheme('')
      setText('')
    },
  }
}

export type SongAdvice = ReturnType<typeof useSongAdvice>
