import { http } from './index'
import { sendSettled } from './sendSettled'
import type { ApiResponse, RequestOptions } from './types'

/** Whoever waits has waited before. */
const AGAIN_MS = 8000

/** Posts what counts once however often it arrives, and so once more when its reply was lost. */
export const postSettled = <Data>(
  path: string,
  data: object,
  options?: RequestOptions,
): Promise<ApiResponse<Data>> =>
  sendSettled((isAgain) => http.post<Data>(path, data, isAgain ? { ...options, timeout: AGAIN_MS } : options))
