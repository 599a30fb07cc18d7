/*
 * Keeps the editable state of one recipient: a local copy of the server's row, the claim rounds
 * and a form with the stored fields. Reading refreshes the copy first and then uses it to fetch
 * the rounds. Saving sends all fields of the form, updates the copy, notifies the caller and
 * renews the list of earlier institutions. The visit type also has a shorter way that sends this
 * one column and reloads the form.
 */
import { computed, reactive, shallowRef } from 'vue'
import type { BasicRecipient, OxygenClaim } from '@bridge/server'
import { $dialog, $toast, ask, overwrite, showFailure } from '@/core'
import { textOf } from '@/core/text/text'
import { useForm, useQuery } from '@/shell/ui'
import { recipientFields, toServerFields, type RecipientFields } from './claim-paper'
import { VISITS } from './claim-texts'
import { readRounds, type ReturnDates } from './recipient-claim'

export interface Institution {
  key: string
  guarantee: string
  institution: string
  institutionCode: string
  /** Time of the last save, "" for entries from before the history. */
  savedAt: string
}

/** Equal texts mean the same institution. "" means none. */
const keyOf = (of: Pick<RecipientFields, 'guarantee' | 'institution' | 'institutionCode'>) => {
  const texts = [of.guarantee, of.institution, of.institutionCode].map(textOf)
  // The separator keeps the borders between the texts: "ab" and "c" get another key than "a" and
  // "bc".
  return texts.some(Boolean) ? texts.join('\u0001') : ''
}

/** A basic recipient with claim rounds and the stored fields of the claim form. */
export function useRecipient(given: BasicRecipient, on: { read(): void; saved(): void }) {
  /** As stored on the server. */
  const row: BasicRecipient = { ...given }
  const rounds = shallowRef<OxygenClaim[]>([])
  const known = shallowRef<Partial<OxygenClaim>[]>([])
  // Starts as an empty object because describeUnusedDays takes null for a failed read and would
  // warn before anything was read.
  const returnedOn = shallowRef<ReturnDates | null>({})
  const institutions = useQuery(async (request) => {
    const { data } = await ask('GET /getBasicRecipientInstitutionHistory', { num: row.num }, request)
    return data
      .map((entry) => ({
        guarantee: textOf(entry.guarantee_institution),
        institution: textOf(entry.medical_aid_institution),
        institutionCode: textOf(entry.medical_institution_code),
        savedAt: textOf(entry.last_saved_at),
      }))
      .map((entry): Institution => ({ ...entry, key: keyOf(entry) }))
      .filter(({ key }) => key)
  }, '이전 기관 정보를 불러오지 못했습니다.')

  const form = useForm({
    async read(request) {
      const { data } = await ask('GET /getBasicRecipients', { search: '' }, request)
      const stored = data.find(({ num }) => num === row.num)
      // The recipient is no longer in the list; the row and the rounds stay as they were.
      if (!stored) return undefined
      const fields = recipientFields(stored)
      // Only the columns of toServerFields are refreshed. Others, such as `order_id`, keep the
      // value from `given`, and readRounds below uses that one.
      Object.assign(row, toServerFields(fields))
      // Without a `form.state`, a read refreshes only the row and the fields; the rounds stay and
      // `on.read` isn't called.
      if (form.state) {
        const claims = await readRounds(row)
        rounds.value = claims.rounds
        known.value = claims.known
        returnedOn.value = claims.returnedOn
        // Called after all three refs are set, so the caller sees rounds and return dates that
        // belong together.
        on.read()
      }
      return fields
    },
    labels: {
      guarantee: '보장기관명',
      institution: '의료급여기관명',
      institutionCode: '의료급여기관기호',
      visit: ['진료구분', Object.entries(VISITS).map(([value, label]) => ({ value, label }))],
      account: '수령 계좌',
    },
    async save(fields, request) {
      const sent = toServerFields(fields)
      await ask('PUT /updateBasicRecipient', { num: row.num, ...sent }, request)
      // Runs only after the server has accepted the data, so a failed save leaves the row as it
      // was.
      Object.assign(row, sent)
    },
    failed: ['저장 실패', '기초수급자 저장 중 오류가 발생했습니다.'],
    done() {
      void $dialog.alert('success', '저장 완료', undefined, { brief: true })
      on.saved()
      void institutions.renew()
    },
  })

  return reactive({
    row,
    rounds,
    known,
    returnedOn,
    form,
    institutions,
    institutionKey: computed(() => (form.state ? '' : keyOf(form.fields))),
    apply({ guarantee, institution, institutionCode }: Institution) {
      // `key` and `savedAt` are left out because they aren't fields of the form; visit and account
      // keep their values.
      Object.assign(form.fields, { guarantee, institution, institutionCode })
      $toast.success('기관 정보를 적용했습니다', "'저장'을 눌러야 기초수급자에 반영됩니다.")
    },
    /** Saves the visit type immediately. */
    async storeVisit(visit: string) {
      form.fields.visit = visit
      try {
        // Sends no other column, so unsaved edits in the rest of the form aren't stored along with
        // the visit type.
        await ask('PUT /updateBasicRecipient', { num: row.num, visit_type: Number(visit) }, overwrite)
        await form.reload()
        on.saved()
      } catch (error) {
        await showFailure(error, '체크 저장 실패', '체크 저장 중 오류가 발생했습니다.')
      }
    },
  })
}
