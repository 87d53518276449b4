/** Storage keys of caches, which may be deleted at any time. Those of lists and legal texts are prefixes. */
export const CACHE_KEYS = {
  offlineLists: 'bz_offline_cache_',
  legalTexts: 'legal_doc_v1_',
  location: 'location_cache_v1',
  verification: 'renzheng_status_cache',
}
