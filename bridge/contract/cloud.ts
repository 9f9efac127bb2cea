import type {
  AIModelsRequest,
  AIModelsResult,
  AuthState,
  DeviceAuthorization,
  SermonChatChunk,
  SermonChatRequest,
  SermonChatResult,
  UploadProgress,
  UploadRequest,
  UploadResult,
  UploadTaskSnapshot,
} from '../records'
import { push, request } from './rows'

export const auth = {
  authLogin: request<(deviceName?: string) => DeviceAuthorization>('AUTH_LOGIN'),
  /** true once the user has approved, false while that is pending */
  authPoll: request<(deviceCode: string) => boolean>('AUTH_POLL'),
  authLogout: request<() => void>('AUTH_LOGOUT'),
  authGetState: request<() => AuthState>('AUTH_STATE'),
  authVerify: request<() => void>('AUTH_VERIFY'),
  onAuthStateChanged: push<[state: AuthState]>('AUTH_STATE_CHANGED'),
  /** a token that works, or null */
  authGetToken: request<() => string | null>('AUTH_GET_TOKEN'),
  authUnbindDevice: request<() => void>('AUTH_UNBIND_DEVICE'),
}

export const uploads = {
  /** answers when the upload has ended, well or not */
  uploadToSignedUrl: request<(upload: UploadRequest) => UploadResult>('UPLOAD_TO_SIGNED_URL'),
  getCloudUploadTasks: request<() => readonly UploadTaskSnapshot[]>('GET_CLOUD_UPLOAD_TASKS'),
  retryCloudUploadTask: request<(taskId: string) => boolean>('RETRY_CLOUD_UPLOAD_TASK'),
  removeCloudUploadTask: request<(taskId: string) => boolean>('REMOVE_CLOUD_UPLOAD_TASK'),
  onUploadToSignedUrlProgress: push<[progress: UploadProgress]>('UPLOAD_TO_SIGNED_URL_PROGRESS'),
}

export const chat = {
  fetchAIModels: request<(provider: AIModelsRequest) => AIModelsResult>('FETCH_AI_MODELS'),
  /** answers after the last piece has been pushed */
  sermonAIChat: request<(conversation: SermonChatRequest) => SermonChatResult>('SERMON_AI_CHAT'),
  onSermonAIChatStream: push<[chunk: SermonChatChunk]>('SERMON_AI_CHAT_STREAM'),
}
