import { createStore } from 'zustand'
import type { SermonChatRequest, SermonMeta } from '../../../bridge/records'
import { isOtherSermon } from '../../program/sermon-text/other-sermon'
import { aiAPI } from '../../system/ai'
import { type AIRoleId, getRoleGreeting } from './roles'
import { buildSystemPrompt, describeManuscript } from './system-prompt'

export interface SermonChatMessage {
  readonly id: string
  readonly role: 'user' | 'assistant'
  /** of a reply: the answer, which may still hold the model's own marks around its reasoning */
  readonly content: string
  readonly reasoning?: string
  readonly timestamp: number
}

/** What the assistant is asked about, and who answers. */
export interface ChatSurroundings {
  /** without the passage when that may be old */
  readonly meta: SermonMeta
  /** The passage that stands above the sermon was chosen for another one. Whether it is that of this one, nobody has said. */
  readonly oldPassage?: string
  readonly body: string
  readonly provider: Omit<SermonChatRequest, 'messages'> | null
}

interface Conversation {
  readonly roleId: AIRoleId
  readonly messages: readonly SermonChatMessage[]
  readonly loading: boolean
  /** what has arrived of the reply */
  readonly liveAnswer: string
  readonly liveReasoning: string
  /** Begins with the role's greeting, and gives up a reply that is on its way. */
  restart(roleId?: AIRoleId): void
  /** Answers whether the text was sent: nothing is while a reply is coming, or without a provider. */
  send(text: string): boolean
  stop(): void
  /** The sermon has changed. With another one begins another talk, and what was said before is only there to be read. */
  follow(): void
}

export type ConversationStore = ReturnType<typeof createConversation>

/** How far back the model is told what was said. */
const MESSAGES_TO_SEND = 20

let messageCounter = 0
const newMessageId = () => `msg-${Date.now()}-${++messageCounter}`

const newMessage = (
  message: Omit<SermonChatMessage, 'id' | 'timestamp'>,
  id = newMessageId(),
): SermonChatMessage => ({ id, timestamp: Date.now(), ...message })

const passageOf = ({ meta, oldPassage }: ChatSurroundings) => meta.scripture || oldPassage

const askForPassage = (oldPassage: string) =>
  `讲章的正文换了，上方的 **主题经文** 还是 **${oldPassage}**。\n\n如果现在讲的是另一段，请先在那里改过来；如果还是这一段，我们就从它开始。`

const idle = { loading: false, liveAnswer: '', liveReasoning: '' }

/** One talk with the assistant. `look` tells what the sermon and the settings are at that moment. */
export function createConversation(firstRole: AIRoleId, look: () => ChatSurroundings) {
  /** The id of the reply that is still wanted. The main process works on one that was given up to its end. */
  let wanted: string | null = null
  /** The first message that belongs to the sermon at hand, and that sermon as it was when something was said last. */
  let start = 0
  let sermon = look()

  return createStore<Conversation>()((set, get) => {
    const greet = (roleId: AIRoleId) => {
      sermon = look()
      const { meta, oldPassage } = sermon
      const content = oldPassage ? askForPassage(oldPassage) : getRoleGreeting(roleId, meta)
      return newMessage({ role: 'assistant', content })
    }

    async function ask(replyId: string, conversation: SermonChatRequest): Promise<void> {
      let answer = ''
      let reasoning = ''
      const stopListening = aiAPI.onSermonChatStream((chunk) => {
        if (chunk.type !== 'delta' || chunk.requestId !== replyId || wanted !== replyId) return
        answer += chunk.content ?? ''
        reasoning += chunk.reasoning ?? ''
        set({ liveAnswer: answer, liveReasoning: reasoning })
      })
      const reply = await aiAPI
        .sermonChat({ ...conversation, requestId: replyId })
        .then((result) => ({
          content:
            (result.success && result.content) ||
            answer ||
            `抱歉，请求遇到了问题：${(!result.success && result.error) || '未知错误'}\n\n请检查 AI 服务配置是否正确，或稍后重试。`,
          reasoning: (result.success && result.reasoning) || reasoning,
        }))
        .catch(() => ({
          content: answer || '抱歉，网络请求失败。请检查网络连接和 AI 服务配置后重试。',
          reasoning,
        }))
      stopListening()
      if (wanted !== replyId) return
      wanted = null
      const { content } = reply
      const message = newMessage(
        { role: 'assistant', content, ...(reply.reasoning && { reasoning: reply.reasoning }) },
        replyId,
      )
      set({ ...idle, messages: [...get().messages, message] })
      get().follow()
    }

    return {
      roleId: firstRole,
      messages: [],
      ...idle,
      restart(roleId = get().roleId) {
        wanted = null
        start = 0
        set({ ...idle, roleId, messages: [greet(roleId)] })
      },
      send(text) {
        const now = look()
        const { meta, oldPassage, body, provider } = now
        const content = text.trim()
        if (!content || get().loading || !provider) return false
        sermon = now
        const messages = [...get().messages, newMessage({ role: 'user', content })]
        set({ ...idle, messages, loading: true })
        wanted = newMessageId()
        const system = buildSystemPrompt(get().roleId, meta, oldPassage) + describeManuscript(body)
        void ask(wanted, {
          ...provider,
          messages: [
            { role: 'system', content: system },
            ...messages
              .slice(start)
              .slice(-MESSAGES_TO_SEND)
              .map(({ role, content }) => ({ role, content })),
          ],
        })
        return true
      },
      stop() {
        wanted = null
        set(idle)
      },
      follow() {
        const now = look()
        const { loading, messages, roleId, restart } = get()
        // Of a few first words the assistant was told nothing, and helps to find better ones.
        if (loading || !describeManuscript(sermon.body) || !isOtherSermon(sermon.body, now.body)) return
        // Of the next one nothing is there yet, not even its passage.
        if (!isOtherSermon(now.body, '') && passageOf(now) === passageOf(sermon)) return
        if (messages.length <= 1) return restart()
        start = messages.length
        set({ messages: [...messages, greet(roleId)] })
      },
    }
  })
}
