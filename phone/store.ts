/** What the phone itself keeps, by path: files and the messenger's account. Outlives the app, and needs no https. */
let database: Promise<IDBDatabase> | undefined

const answerOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

function openDatabase() {
  const request = indexedDB.open('phone')
  // Runs only when the database is new. The store has no key path, so `put` must be given the path
  // as key.
  request.onupgradeneeded = () => request.result.createObjectStore('files')
  return answerOf(request)
}

async function store(mode: IDBTransactionMode = 'readonly') {
  // One connection is shared, but each call gets a new transaction, which ends by itself once
  // idle: make the request right after awaiting this.
  const { transaction } = await (database ??= openDatabase()).then(open => ({
    transaction: open.transaction('files', mode),
  }))
  return transaction.objectStore('files')
}

/**
 * Covers keys that begin with `folder`: `a/` takes in `a/b` and `a/b/c`, but plain `a` would also
 * take in `ab`.
 */
const within = (folder: string) => IDBKeyRange.bound(folder, `${folder}\uffff`)

export const stored = {
  read: async <T = Blob>(path: string): Promise<T | undefined> => answerOf((await store()).get(path)),
  write: async (path: string, value: unknown) =>
    void (await answerOf((await store('readwrite')).put(value, path))),
  remove: async (path: string) => answerOf((await store('readwrite')).delete(path)),
  readFolder: async (folder: string): Promise<Blob[]> => answerOf((await store()).getAll(within(folder))),
  removeFolder: async (folder: string) => answerOf((await store('readwrite')).delete(within(folder))),
}
