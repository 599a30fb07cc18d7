import { reactive, watch } from 'vue'
import { $toast, ask, isReported, openScreen } from '@/core'
import { digitsOf } from '@/core/digits'

export interface Patient {
  name?: string | null
  /** The resident number, with or without its hyphen. */
  number?: string | null
}

function keyOf({ name, number }: Patient) {
  const residentNumber = digitsOf(number)
  return name && residentNumber ? { patientName: name, residentNumber } : null
}
type Key = NonNullable<ReturnType<typeof keyOf>>

const silent = { silent: true }
async function read(key: Key): Promise<string> {
  const { data } = await ask('GET /patient/signature', key, silent)
  return data?.startsWith('data:image/') ? data : ''
}

/** The stored signature of a patient, "" for none: for papers of many. Rejects when it cannot be read. */
export async function readSignature(patient: Patient): Promise<string> {
  const key = keyOf(patient)
  return key ? read(key) : ''
}

/**
 * The signature of the patient whose papers are shown. It is there again next month, and each change is stored at once; what
 * was signed or taken away in this window counts, whatever became of storing it.
 */
export function usePatientSignature(patient: () => Patient) {
  let key: Key | null = null
  /** Signed or taken away in this window; what the server holds no longer counts. */
  let isOwn = false
  let isUnsaved = false
  let hasFailed = false
  let reading = Promise.resolve()
  let storing = Promise.resolve()

  const signature = reactive({
    /** A data address, "" for none. */
    picture: '',
    sign(picture: string) {
      signature.picture = picture
      isOwn = isUnsaved = true
      void store()
    },
    /** Opens the pad. An empty one takes away only what was seen on it: a stored signature may not have been read yet. */
    async edit() {
      const signed = await openScreen('signature-pad', { signature: signature.picture, mustSign: true })
      if (signed !== null) signature.sign(signed)
    },
    /** Before papers are made: what could not be read or stored yet is tried once more. */
    async settle() {
      await reading
      if (hasFailed && !isOwn) await load('이번 서류에는 저장된 서명이 빠졌습니다.')
      await storing
      if (isUnsaved) await store()
    },
  })

  function load(ifItFails = '인쇄하거나 저장할 때 다시 불러옵니다.') {
    const wanted = key
    hasFailed = false
    reading = (async () => {
      if (!wanted) return
      try {
        const picture = await read(wanted)
        if (key === wanted && !isOwn) signature.picture = picture
      } catch (error) {
        if (key !== wanted || isReported(error)) return
        hasFailed = true
        console.error('서명 조회 실패:', (error as Error).message)
        $toast.warning('저장된 서명을 불러오지 못했습니다', ifItFails)
      }
    })()
    return reading
  }

  /** One after the other, so that the last change is what stays. */
  function store() {
    const [whose, picture] = [key, signature.picture]
    storing = storing.then(async () => {
      if (!whose) return
      const isNewest = () => key === whose && signature.picture === picture
      try {
        if (picture) await ask('POST /patient/signature', { ...whose, signatureData: picture }, silent)
        else await ask('DELETE /patient/signature', whose, silent)
        if (isNewest()) isUnsaved = false
      } catch (error) {
        if (isReported(error)) return
        console.error(picture ? '서명 저장 실패:' : '서명 삭제 실패:', (error as Error).message)
        const title = picture ? '서명을 저장하지 못했습니다' : '저장된 서명을 지우지 못했습니다'
        $toast.warning(title, '이 창의 서류에는 반영되며, 인쇄하거나 저장할 때 다시 시도합니다.')
      }
    })
    return storing
  }

  watch(
    () => JSON.stringify(keyOf(patient())),
    (text) => {
      key = JSON.parse(text)
      isOwn = isUnsaved = false
      signature.picture = ''
      void load()
    },
    { immediate: true },
  )
  return signature
}
export type PatientSignature = ReturnType<typeof usePatientSignature>
