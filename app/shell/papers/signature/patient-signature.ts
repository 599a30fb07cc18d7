import { reactive, watch } from 'vue'
import { $toast, ask, isReported, openScreen } from '@/core'
import { digitsOf } from '@/core/text/digits'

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

/** The stored signature of a patient, "" for none; for batches. Rejects if it cannot be read. */
export async function readSignature(patient: Patient): Promise<string> {
  const key = keyOf(patient)
  return key ? read(key) : ''
}

/**
 * The patient's signature for the documents of a window. Each change is saved at once and stays in the window even if
 * saving fails.
 */
export function usePatientSignature(patient: () => Patient) {
  let key: Key | null = null
  /** Changed in this window, which overrides the stored signature. */
  let isChanged = false
  let hasFailed = false
  let reading = Promise.resolve()
  let storing = Promise.resolve()

  const signature = reactive({
    /** Data URL, "" for none. */
    picture: '',
    /** The last change is in this window only. */
    isUnsaved: false,
    /** Signatures are stored under the patient's resident number. */
    canBeStored: false,
    sign(picture: string) {
      signature.picture = picture
      isChanged = signature.isUnsaved = true
      void store()
    },
    /**
     * Opens the pad. `mustSign`: an empty pad may delete only a signature that it has shown, as the stored one may not
     * be loaded yet.
     */
    async edit() {
      const signed = await openScreen('signature-pad', { signature: signature.picture, mustSign: true })
      if (signed !== null) signature.sign(signed)
    },
    /** Retries failed reads and writes before output. */
    async settle() {
      await reading
      if (hasFailed && !isChanged) await load('이번 서류에는 저장된 서명이 빠졌습니다.')
      await signature.flush()
    },
    /** Retries a failed save. */
    async flush() {
      await storing
      if (signature.isUnsaved) await store()
    },
  })

  function load(ifItFails = '인쇄하거나 저장할 때 다시 불러옵니다.') {
    const wanted = key
    hasFailed = false
    reading = (async () => {
      if (!wanted) return
      try {
        const picture = await read(wanted)
        if (key === wanted && !isChanged) signature.picture = picture
      } catch (error) {
        if (key !== wanted || isReported(error)) return
        hasFailed = true
        console.error('서명 조회 실패:', (error as Error).message)
        $toast.warning('저장된 서명을 불러오지 못했습니다', ifItFails)
      }
    })()
    return reading
  }

  /** Saves one by one, so that the last change wins. */
  function store() {
    const [owner, picture] = [key, signature.picture]
    storing = storing.then(async () => {
      if (!owner) return
      const isNewest = () => key === owner && signature.picture === picture
      try {
        if (picture) await ask('POST /patient/signature', { ...owner, signatureData: picture }, silent)
        else await ask('DELETE /patient/signature', owner, silent)
        if (isNewest()) signature.isUnsaved = false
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
      isChanged = false
      Object.assign(signature, { picture: '', isUnsaved: false, canBeStored: key !== null })
      void load()
    },
    { immediate: true },
  )
  return signature
}
export type PatientSignature = ReturnType<typeof usePatientSignature>
