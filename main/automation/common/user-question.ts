export interface UserQuestion {
  title: string
  message: string
  detail?: string
  /** Names of the two buttons; nobody there to answer means no. */
  yes: string
  no: string
}
type Asker = (question: UserQuestion) => Promise<boolean>

let asker: Asker = async () => false

/** The host says here how its user is asked. */
export function askUserThrough(next: Asker) {
  asker = next
}

export const askUser: Asker = (question) => asker(question)
