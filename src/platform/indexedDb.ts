/**
 * Keeps values under string keys in one object store of an IndexedDB database. Each read or write
 * opens its own connection, makes a single request in its own transaction and closes the
 * connection again.
 */
const DATABASE = 'app'
const STORE = 'values'

/** Stores a value that JSON can't hold, such as a folder handle or a map. */
export async function set(key: string, value: unknown): Promise<void> {
  await run('readwrite', (store) => store.put(value, key))
}

export async function get<T>(key: string): Promise<T | undefined> {
  return (await run('readonly', (store) => store.get(key))) as T | undefined
}

export function clear(): void {
  indexedDB.deleteDatabase(DATABASE)
}

async function run(mode: IDBTransactionMode, work: (store: IDBObjectStore) => IDBRequest): Promise<unknown> {
  const opening = indexedDB.open(DATABASE)
  // Runs when the database doesn't exist yet, so also at the first access after `clear`.
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const database = (await resultOf(opening)) as IDBDatabase
  try {
    return await resultOf(work(database.transaction(STORE, mode).objectStore(STORE)))
  } finally {
    // Also after a failed request: an open connection would hold up `deleteDatabase`.
    database.close()
  }
}

function resultOf(request: IDBRequest): Promise<unknown> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error!)
  })
}
