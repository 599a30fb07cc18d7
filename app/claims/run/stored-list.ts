/** Reads a list from local storage; empty if there is none or it is damaged. */
export function storedList<Entry>(key: string, storage: Pick<Storage, 'getItem'> = localStorage): Entry[] {
  try {
    const list: unknown = JSON.parse(storage.getItem(key) ?? '[]')
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}
