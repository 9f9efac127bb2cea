/** A chat service that the program can talk to. */
export interface AIProviderInfo {
  /**
   * `getDefaultModelName` and the table of reasoning models look providers up by this exact text.
   * With a changed id both answer as for an unknown provider: no default model and no reasoning.
   */
  readonly id: string
  readonly label: string
  /**
   * Written without a slash at its end. Some of these addresses carry a version segment and others
   * don't, `/v1` for OpenAI and none for Anthropic or SGLang, so code that appends a path can't
   * count on one.
   */
  readonly defaultBaseUrl: string
  /**
   * False in the list below for Ollama and SGLang, whose default addresses lead to this computer.
   */
  readonly requiresApiKey: boolean
  /** empty when the user has to choose one */
  readonly defaultModel: string
}

/** In the order in which they are listed, and in which the first enabled one is looked for. */
export const AI_PROVIDERS: readonly AIProviderInfo[] = [
  {
    id: 'openai',
    label: 'OpenAI',
    defaultBaseUrl: 'https://api.openai.com/v1',
    requiresApiKey: true,
    defaultModel: 'gpt-4o-mini',
  },
  {
    id: 'anthropic',
    label: 'Anthropic',
    defaultBaseUrl: 'https://api.anthropic.com',
    requiresApiKey: true,
    defaultModel: 'claude-sonnet-4-20250514',
  },
  {
    id: 'deepseek',
    label: 'DeepSeek',
    defaultBaseUrl: 'https://api.deepseek.com/v1',
    requiresApiKey: true,
    defaultModel: 'deepseek-chat',
  },
  {
    id: 'gemini',
    label: 'Gemini',
    defaultBaseUrl: 'https://generativelanguage.googleapis.com/v1beta',
    requiresApiKey: true,
    defaultModel: 'gemini-2.0-flash',
  },
  {
    id: 'zhipu',
    label: '智谱 (Zhipu)',
    defaultBaseUrl: 'https://open.bigmodel.cn/api/paas/v4',
    requiresApiKey: true,
    defaultModel: 'glm-4-flash',
  },
  {
    id: 'qwen',
    label: '千问 (Qwen)',
    defaultBaseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    requiresApiKey: true,
    defaultModel: 'qwen-plus',
  },
  {
    id: 'doubao',
    label: '豆包 (Doubao)',
    defaultBaseUrl: 'https://ark.cn-beijing.volces.com/api/v3',
    requiresApiKey: true,
    defaultModel: 'doubao-pro-32k',
  },
  {
    id: 'minimax',
    label: 'MiniMax',
    defaultBaseUrl: 'https://api.minimax.chat/v1',
    requiresApiKey: true,
    defaultModel: 'MiniMax-Text-01',
  },
  {
    id: 'ollama',
    label: 'Ollama',
    defaultBaseUrl: 'http://127.0.0.1:11434/v1',
    requiresApiKey: false,
    defaultModel: '',
  },
  {
    id: 'sglang',
    label: 'SGLang',
    defaultBaseUrl: 'http://127.0.0.1:30000',
    requiresApiKey: false,
    defaultModel: 'default',
  },
]

/**
 * An unknown id gets the same empty answer as a provider whose user has to choose the model, so a
 * caller can't tell the two apart: 'qwen' gives 'qwen-plus', while 'ollama' and a misspelt id both
 * give ''.
 */
export function getDefaultModelName(providerId: string): string {
  return AI_PROVIDERS.find(({ id }) => id === providerId)?.defaultModel ?? ''
}
