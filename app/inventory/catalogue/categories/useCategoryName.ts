/*
 * Checks a typed category name against the server and reports the verdict through one reactive
 * object, which the caller both writes `name` to and reads the result from. Each change clears the
 * old verdict and restarts the delay before `validate`, which can also be called directly.
 */
import { onBeforeUnmount, reactive, watch } from 'vue'
import { abortPrevious, ask, isCanceled } from '@/core'

const DEBOUNCE_MS = 300

/**
 * Checks the name of a new category during typing. A main category may exist already: it then gets the new subcategory.
 */
export function useCategoryName(level: 1 | 2) {
  const field = reactive({ name: '', valid: false, message: '', validate })
  const start = abortPrevious()
  let timer: ReturnType<typeof setTimeout> | undefined

  // Runs synchronously, so `valid` is already false when the assignment to `name` returns.
  watch(
    () => field.name,
    (name) => {
      clearTimeout(timer)
      // Aborts a running check, whose answer would belong to the old text.
      start()
      Object.assign(field, { valid: false, message: '' })
      if (name.trim()) timer = setTimeout(validate, DEBOUNCE_MS)
    },
    { flush: 'sync' },
  )
  onBeforeUnmount(() => clearTimeout(timer))

  async function validate() {
    clearTimeout(timer)
    if (!field.name.trim()) return
    try {
      const wanted = { category_level: level, category_name: field.name.trim() }
      const { exists } = await ask('GET /checkCategory', wanted, { signal: start(), silent: true })
      const verdict = exists ? '이미 존재하는' : '사용 가능한'
      // At level 1 an existing name is reported but stays valid.
      Object.assign(field, {
        valid: level === 1 || !exists,
        message: `${verdict} 카테고리${level} 입니다.`,
      })
    } catch (error) {
      if (!isCanceled(error)) field.message = '카테고리 확인 중 오류가 발생했습니다.'
    }
  }

  return field
}
