/*
 * Takes an update package from its URL to an installed state in three steps that callers run in
 * order: download to a temporary file, move to the app's own files, install. Each step passes on a
 * path. Low-level failures are logged with their cause and mostly replaced by an error whose text
 * can be shown to the user. When an installation fails, the package is unpacked once more, just to
 * add its version to that text.
 */
import { unpack } from '@/platform/archive'
import { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import * as network from '@/platform/network'
import * as runtime from '@/platform/runtime'
import { logger } from '../logger'
import { getAppVersionInfo } from './versionCheck'

const DOWNLOAD_TIMEOUT_MS = 120_000
const MIN_PACKAGE_BYTES = 1024
const MAX_LOGGED_CHARS = 500

/**
 * Looked up with `String(code)`: the computed negative keys become strings such as "-1205".
 */
const INSTALL_ERROR_TEXTS: Record<string, string> = {
  1: '更新包格式不正确，请检查更新包是否完整',
  2: '更新包版本号低于当前版本',
  3: '更新包与当前应用不匹配（appid 不一致）',
  4: '存储空间不足，请清理后重试',
  [-4]: '本地未找到更新包文件',
  [-9999]: '本地未找到更新包文件',
  [-1205]: '更新包版本号未高于当前版本',
}

export interface DownloadProgress {
  /** 0 to 100. */
  progress: number
  /** In bytes. */
  downloadedSize: number
  /** In bytes; 0 if unknown. */
  totalSize: number
  /** Bytes per second. */
  speed: number
}

/**
 * Downloads a package to a temporary file, and resolves with its path. Rejects with a message for the user.
 */
export async function downloadUpdatePackage(
  url: string,
  onProgress: (progress: DownloadProgress) => void = () => {},
): Promise<string> {
  const address = encodeAddress(url)
  logger.log('[Updater] 开始下载, URL:', address)

  // Catches both a failed request and the missing address that `download` throws, as that function
  // is async.
  const { status, path } = await download(address, onProgress).catch((error) => {
    logger.error('[Updater] 下载请求失败:', error)
    const { message } = error as Error
    throw new Error(`网络连接失败，请检查网络后重试${message && `（${message}）`}`)
  })
  // An HTTP error still resolves here, with the server's answer saved at `path`, so the log can
  // quote its beginning.
  if (status >= 400) {
    logger.warn('[Updater] 下载失败, URL:', address, '状态码:', status, await bodyExcerpt(path))
    throw new Error(`下载失败，HTTP ${status}`)
  }

  const { size } = await files.info(path).catch((error) => {
    logger.error('[Updater] 无法访问下载文件:', error)
    throw new Error('下载文件无法访问')
  })
  // Refuses answers too small for a package, such as a short error text sent with status 200: 1023
  // bytes fail, 1024 pass.
  if (size < MIN_PACKAGE_BYTES) throw new Error(`下载文件异常（仅 ${size} 字节），请检查 CDN 地址`)

  logger.log('[Updater] wgt 下载完成:', path)
  onProgress({ progress: 100, downloadedSize: size, totalSize: size, speed: 0 })
  return path
}

async function download(url: string, onProgress: (progress: DownloadProgress) => void) {
  if (!url) throw new PlatformError('download', 'no address') // a browser would download the current page
  return network.download({ url, timeout: DOWNLOAD_TIMEOUT_MS, onProgress: withSpeed(onProgress) })
}

/** Escapes a URL. Existing escapes stay, since a changed URL would no longer match its signature. */
export function encodeAddress(url: string | null | undefined): string {
  const address = String(url ?? '').trim()
  try {
    // `encodeURI` also escapes the percent sign of existing escapes, which the replacement undoes:
    // "%2F" becomes "%252F" and then "%2F" again. In "100%" no two hex digits follow, so "100%25"
    // stays.
    return encodeURI(address).replace(/%25([0-9a-f]{2})/gi, '%$1')
  } catch {
    // `encodeURI` throws on half of a surrogate pair; the trimmed text is then used as it is.
    return address
  }
}

/** Adds the speed since the previous report. */
function withSpeed(report: (progress: DownloadProgress) => void) {
  let last = { bytes: 0, at: Date.now() }
  return ({ percent, received, total }: { percent: number; received: number; total: number }) => {
    const now = Date.now()
    // 300,000 bytes more after 500 ms give 600,000 bytes per second. Two reports in the same
    // millisecond would divide by zero, so the second shows speed 0 and leaves `last` alone; its
    // bytes then count towards the next report.
    const seconds = (now - last.at) / 1000
    const speed = seconds > 0 ? (received - last.bytes) / seconds : 0
    if (seconds > 0) last = { bytes: received, at: now }
    report({ progress: percent, downloadedSize: received, totalSize: total, speed })
  }
}

async function bodyExcerpt(path: string): Promise<string> {
  // If the file can't be read, the error's text takes the place of the body, so that the HTTP
  // status is still reported.
  const body = await files.read(path).then((file) => file.text(), String)
  return body.slice(0, MAX_LOGGED_CHARS) || '(空)'
}

/** Moves a downloaded package to the app's own files, and resolves with its path. */
export async function moveUpdatePackage(tempPath: string): Promise<string> {
  const target = `_doc/update/${Date.now()}.wgt`
  logger.log('[Updater] 移动文件:', tempPath, '→', target)
  const archive = await files.read(tempPath).catch((error) => {
    logger.error('[Updater] 无法访问源文件:', error)
    throw new Error('下载文件已失效，请重新下载')
  })
  const path = await files.save(archive, target)
  // Runs only after the copy is saved, and isn't awaited: a leftover temporary file doesn't fail
  // the update.
  void files.remove(tempPath).catch((error) => logger.warn('[Updater] 临时文件未删除:', error))
  return path
}

/** Verifies and installs a package, which runs after a restart. Rejects with a message for the user. */
export async function installUpdatePackage(path: string): Promise<void> {
  logger.log('[Updater] 开始安装 wgt:', path)
  try {
    await runtime.installPackage(path)
  } catch (error) {
    logger.error('[Updater] wgt 安装失败, 原始错误:', error)
    throw new Error(`${failureText(error as InstallFailure)}${await versionsLine(path)}`)
  }
  logger.log('[Updater] wgt 安装成功')
}

interface InstallFailure {
  code?: number
  message?: string
}

function failureText({ code, message }: InstallFailure): string {
  const known = INSTALL_ERROR_TEXTS[String(code)]
  // Cuts a prefix such as "install:fail " and keeps the reason behind it.
  const detail = message ? `：${message.replace(/^\w+:fail /, '')}` : ''
  if (known) return `${known}（错误码 ${code}）${detail}`
  return code === undefined ? `安装失败（系统未返回错误码）${detail}` : `安装失败（错误码 ${code}）${detail}`
}

/** Versions of the app and the package, for support requests. */
async function versionsLine(path: string): Promise<string> {
  const [app, offered] = await Promise.all([getAppVersionInfo(), versionOfPackage(path)])
  const packageText = offered ? `${offered.name || '?'}(${offered.code})` : '读取失败'
  const line = `\n当前应用 ${app.versionName}(${app.versionCode}) · 更新包 ${packageText}`
  // An `offered.code` of 0 means that the manifest had no usable version code, so it isn't called
  // old.
  const isOld = offered?.code && offered.code <= app.versionCode
  return isOld ? `${line}\n更新包版本未高于当前版本，请重新制作更新包` : line
}

async function versionOfPackage(path: string): Promise<{ name: string; code: number } | null> {
  try {
    const manifest = (await unpack(await files.read(path))).get('manifest.json')
    // Without a manifest the decoded text is empty and `JSON.parse` throws, which ends in null
    // like an unreadable package.
    const { version } = JSON.parse(new TextDecoder().decode(manifest))
    return { name: String(version?.name ?? ''), code: Number(version?.code) || 0 }
  } catch (error) {
    logger.warn('[Updater] 解压 wgt 失败（诊断跳过）:', error)
    return null
  }
}
