/*
 * Gives a page its legal text from the device at once and replaces it when the server sends a
 * valid document. A load reads the cache into `legalDocRemote`, then asks the server if the
 * privacy choice and the request interval allow it. An accepted reply goes to `legalDocRemote` and
 * to the cache, and the computed properties follow from there.
 */
import { defineComponent } from 'vue'
import * as storage from '@/platform/storage'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { logger } from '@/utils/logger'
import { msSince } from '@/utils/msSince'
import { privacy } from '@/utils/privacy'
import { http } from '@/utils/request'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { EMPTY_DOC, LEGAL_DOCS, type LegalDoc, type LegalDocBlock } from './texts'

const KEY_PREFIX = CACHE_KEYS.legalTexts
const CACHE_TTL_MS = 7 * DAY_MS
/**
 * Counts per page instance, because the time is kept in its data: a newly opened page asks again
 * even if the cache is fresh.
 */
const MIN_FETCH_INTERVAL_MS = 10 * MINUTE_MS

interface CacheRecord {
  /**
   * A record without a time never becomes too old.
   */
  ts?: number
  data: LegalDoc
}

/** Methods of the page that the mixin calls. */
export interface LegalDocHost {
  /**
   * Optional, so that a page without it gets a warning and an empty document instead of an
   * exception.
   */
  legalDocCode?(): string
}

/** A legal document from the server, with the cached and the built-in version as fallbacks. */
export const legalDocMixin = defineComponent({
  data() {
    // A fetch time of 0 lies so far back that the first load passes the interval check.
    return {
      legalDocRemote: null as LegalDoc | null,
      _legalDocFetchedAt: 0,
    }
  },

  computed: {
    legalDoc(): LegalDoc {
      const code = this._legalDocCode()
      const remote = this.legalDocRemote
      // The cache reader does not compare codes, so a document with another code is turned down
      // here in favour of the built-in one.
      return remote && (!code || remote.code === code) ? remote : (LEGAL_DOCS[code] ?? EMPTY_DOC)
    },

    legalDocBlocks(): LegalDocBlock[] {
      return Array.isArray(this.legalDoc.blocks) ? this.legalDoc.blocks : []
    },
  },

  onLoad() {
    void this.loadLegalDoc()
  },

  onShow() {
    void this.loadLegalDoc()
  },

  methods: {
    _legalDocCode(): string {
      return (this as LegalDocHost).legalDocCode?.() ?? ''
    },

    /** Never rejects, and errors are quiet: the page keeps the text that it shows. */
    async loadLegalDoc({ force = false } = {}): Promise<LegalDoc | null> {
      const code = this._legalDocCode()
      if (!code) {
        logger.warn('[legalDoc] 页面没有实现 legalDocCode()，只能显示空内容')
        return null
      }

      // Without a usable cache the document already on screen stays. This comes before the privacy
      // check because it needs no request.
      this.legalDocRemote = this._readLegalDocCache(code) ?? this.legalDocRemote
      // Checked before `force`, so even a forced load sends nothing while the choice is open.
      if (privacy.isUndecided()) {
        logger.log('[legalDoc] 尚未选择隐私授权，跳过接口拉取，使用本地文案：', code)
      } else if (force || msSince(this._legalDocFetchedAt) >= MIN_FETCH_INTERVAL_MS) {
        // Set before the request starts, so that `onShow` straight after `onLoad` sends no second
        // one, and a failure also waits ten minutes.
        this._legalDocFetchedAt = Date.now()
        await this.fetchLegalDoc(code)
      }
      return this.legalDocRemote
    },

    async fetchLegalDoc(code: string): Promise<void> {
      try {
        const reply = await http.get<LegalDoc | undefined>('/open/legal/doc', { code }, { silent: true })
        const doc = reply.data
        if (doc?.code === code && Array.isArray(doc.blocks)) {
          this.legalDocRemote = doc
          this._writeLegalDocCache(code, doc)
        } else {
          logger.warn('[legalDoc] 接口返回结构不符合预期，继续用本地文案：', code, reply)
        }
      } catch (error) {
        logger.warn('[legalDoc] 拉取失败，降级本地文案：', code, (error as Error).message)
      }
    },

    _readLegalDocCache(code: string): LegalDoc | null {
      try {
        const saved = storage.get<CacheRecord | string>(KEY_PREFIX + code)
        const record = typeof saved === 'string' ? (JSON.parse(saved) as CacheRecord) : saved
        const isOld = !!record?.ts && msSince(record.ts) > CACHE_TTL_MS
        return !isOld && Array.isArray(record?.data?.blocks) ? record.data : null
      } catch {
        return null // the next document overwrites the corrupt cache
      }
    },

    _writeLegalDocCache(code: string, data: LegalDoc): void {
      try {
        storage.set(KEY_PREFIX + code, { ts: Date.now(), data })
      } catch {
        // the document is shown anyway, and fetched again next time
      }
    },
  },
})
