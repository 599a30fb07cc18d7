/*
 * Keeps one user's notifications in memory and mirrors them as JSON in storage, under a key made
 * from the user id. `setUserId` has to come first: it loads that user's list, and messages added
 * without a user are dropped. Adding, marking and deleting go through `change`, which replaces the
 * list, calls the listeners and then writes to storage. Loading and logout call the listeners
 * without writing.
 */
import { redactNames } from '../text/redact-names'
import { secretStorage } from '../session/secret-storage'

export type MessageType = 'success' | 'error' | 'info' | 'warning'

export interface GlobalMessage {
  id: number
  type: MessageType
  title: string
  text: string
  details: string
  timestamp: Date
  isRead: boolean
  userId: string
  /** The server's number of the notice that this message repeats. */
  notiLogNum: number | null
}
/**
 * What a caller may supply. The id, time, read mark and owner are set by `addMessages`.
 */
export type NewMessage = Partial<Pick<GlobalMessage, 'type' | 'title' | 'text' | 'details' | 'notiLogNum'>>
type Listener = (messages: GlobalMessage[]) => void

const MAX_MESSAGES = 50

/** Stores each user's latest notifications, newest first. */
export class MessageCentre {
  messages: GlobalMessage[] = []
  listeners: Listener[] = []
  currentUserId: string | null = null

  constructor(private readonly storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) {}

  setUserId(userId: string | null): void {
    // The same user again causes no reload and no call of the listeners.
    if (userId === this.currentUserId) return
    this.currentUserId = userId
    this.loadMessages()
  }

  getStorageKey(): string {
    return `globalMessages_${this.currentUserId ?? 'temp'}`
  }

  addMessage(message: NewMessage): void {
    this.addMessages([message])
  }

  /** The last message becomes the newest. */
  addMessages(all: NewMessage[]): void {
    const userId = this.currentUserId
    if (!userId) {
      console.warn('사용자 ID가 설정되지 않았습니다. 메시지를 저장할 수 없습니다.')
      return
    }
    // Names are redacted before the message is built, so the list, the listeners and the storage
    // receive the same redacted text.
    const added = all.map((input): GlobalMessage => {
      const message = redactNames(input)
      // The random fraction keeps apart the ids of messages added in the same millisecond. An
      // empty title is replaced by the default too, while an empty text stays empty.
      return {
        id: Date.now() + Math.random(),
        type: message.type ?? 'info',
        title: message.title || '알림',
        text: message.text ?? '',
        details: message.details ?? '',
        timestamp: new Date(),
        isRead: false,
        userId,
        notiLogNum: message.notiLogNum ?? null,
      }
    })
    // Adding [a, b] to [c] gives [b, a, c]. The cut at the end drops the oldest.
    this.change([...added.reverse(), ...this.messages].slice(0, MAX_MESSAGES))
  }

  getMessages(): GlobalMessage[] {
    // This is the live array, not a copy; `markAsRead` changes its messages in place.
    return this.messages
  }

  markAsRead(id: number): void {
    const message = this.messages.find((one) => one.id === id)
    if (!message) return
    message.isRead = true
    this.change(this.messages)
  }

  markAllAsRead(): void {
    for (const message of this.messages) message.isRead = true
    this.change(this.messages)
  }

  deleteMessage(id: number): void {
    // An unknown id leaves the content as it is, but the listeners are still called and the list
    // is written again.
    this.change(this.messages.filter((message) => message.id !== id))
  }

  clearAllMessages(): void {
    this.change([])
  }

  /** Deletes the user's messages at logout. */
  clearUserMessages(): void {
    // Must run before the user id is reset, because the key is made from it. Afterwards the key
    // would end in `temp`, and the user's entry would remain.
    this.storage.removeItem(this.getStorageKey())
    this.currentUserId = null
    this.messages = []
    // Not done through `change`, which would write an entry to storage again.
    this.notifyListeners()
  }

  subscribe(listener: Listener): () => void {
    this.listeners.push(listener)
    return () => {
      const index = this.listeners.indexOf(listener)
      // Once the listener is gone the index is -1, and `splice(-1, 1)` would remove the last
      // listener instead.
      if (index >= 0) this.listeners.splice(index, 1)
    }
  }

  loadMessages(): void {
    this.messages = this.currentUserId ? this.readStored() : []
    if (this.currentUserId) this.notifyListeners()
  }

  private readStored(): GlobalMessage[] {
    try {
      const stored = JSON.parse(this.storage.getItem(this.getStorageKey()) ?? '[]') as GlobalMessage[]
      // Messages without an owner are kept; those of another user are left out. A stored value
      // that is not an array throws here and counts as empty, like broken JSON.
      return stored
        .filter((message) => !message.userId || message.userId === this.currentUserId)
        .map((message) => ({ ...message, timestamp: new Date(message.timestamp) }))
    } catch (error) {
      console.error('메시지 로드 오류:', error)
      return []
    }
  }

  private change(messages: GlobalMessage[]): void {
    this.messages = messages
    // Listeners run before the write. If storage fails, for instance because it is full, the error
    // is only logged and the list in memory stays changed.
    this.notifyListeners()
    try {
      this.storage.setItem(this.getStorageKey(), JSON.stringify(messages))
    } catch (error) {
      console.error('메시지 저장 오류:', error)
    }
  }

  private notifyListeners(): void {
    // Loops over a copy, because a listener may unsubscribe during its call, and the next one
    // would then be skipped.
    for (const listener of [...this.listeners]) listener(this.messages)
  }
}

export const globalMessageSystem = new MessageCentre(secretStorage)
