/*
 * Keeps one consultation as a single reactive object together with the actions that change it. The
 * answers determine the list of steps; a choice writes into the answers and then moves on after a
 * short delay, and arriving at step4 prepares the document statuses. Saving first offers to update
 * the chosen client's card and then posts the record. A counter identifies the running
 * consultation, so that a reset, a loaded history row or the end of the scope can be noticed after
 * each wait.
 */
import { computed, onScopeDispose, reactive, ref } from 'vue'
import type { IntakeRecord } from '@bridge/server'
import { $dialog, $toast, ask, goTo, showFailure } from '@/core'
import { shownPage } from '@/core/page/navigation'
import {
  answersFrom,
  blankAnswers,
  detailsOf,
  displayName,
  removeClientDetails,
  toRecord,
  type SearchRow,
} from './answers'
import { caseKey, getDocDefsFor, isProductAvailable, missingRequired } from './papers'
import { stepList, type StepId } from './steps'
import { updateClient, type Consulted } from './update-client'

/** The chosen card stays visible for this time before the next step. */
const SHOW_CHOICE_MS = 420

export type Intake = ReturnType<typeof useIntake>

/** The state of a first consultation: its answers and the current step. */
export function useIntake() {
  const answers = reactive(blankAnswers())
  const currentStep = ref<StepId | 'start'>('start')
  const direction = ref<1 | -1>(1)
  const steps = computed(() => stepList(answers))
  // -1 while the current step is not in the list. `goBy(1)` then opens the first step, and
  // `jumpToStep` does nothing.
  const currentStepIndex = computed(() => steps.value.findIndex(({ id }) => id === currentStep.value))

  // Navigation

  let next: ReturnType<typeof setTimeout> | undefined
  // A pending move must not fire after disposal. Raising the number makes a save still under way
  // leave the flags alone.
  onScopeDispose(() => {
    clearTimeout(next)
    consultation++
  })

  // Cancels a delayed move first; otherwise a step opened by hand would be replaced when the timer
  // fires.
  function goToStep(step: StepId | 'start', towards: 1 | -1) {
    clearTimeout(next)
    direction.value = towards
    currentStep.value = step
    if (step === 'step4') initDocuments()
  }
  // A second choice within the delay replaces the first, so only the last one moves on.
  function goSoonTo(step: StepId) {
    clearTimeout(next)
    next = setTimeout(goToStep, SHOW_CHOICE_MS, step, 1)
  }
  function goBy(distance: 1 | -1) {
    // The list is read at the moment of the move, so it reflects the latest answers. Beyond either
    // end there is no step and nothing changes.
    const step = steps.value[currentStepIndex.value + distance]
    if (step) goToStep(step.id, distance)
  }
  // Works backwards only: with the third step open (index 2), indexes 0 and 1 are accepted, 2 and
  // above are ignored.
  const jumpToStep = (index: number) => index < currentStepIndex.value && goToStep(steps.value[index].id, -1)

  const canGoNext = computed(() => ['step1n', 'step4'].includes(currentStep.value))
  // Only step1n has a condition: name and phone must contain more than spaces.
  const canProceed = computed(() => {
    const { name, phone } = answers.newPatient
    return currentStep.value !== 'step1n' || (!!name.trim() && !!phone.trim())
  })

  // Customer

  /** The details copied from the chosen client. */
  let fromClient: Consulted | null = null
  /** The answers that the client's card was last compared with. */
  let compared: Consulted
  // Builds a new object each time, so a snapshot keeps its values while the user goes on typing.
  const consulted = (): Consulted => ({ ...answers.newPatient, eligibility: answers.eligibility })

  function selectRegistrationType(isNew: boolean) {
    answers.isNew = isNew
    // Changing from a chosen client to a new one takes back what was copied from the card. An
    // eligibility that the user has changed since then stays.
    if (isNew && fromClient) {
      answers.newPatient = removeClientDetails(answers.newPatient, fromClient)
      if (answers.eligibility === fromClient.eligibility) answers.eligibility = null
      // Without a selected client `saveClient` has nothing to update and returns true at once.
      answers.selectedPatient = fromClient = null
    }
    goSoonTo(isNew ? 'step1n' : 'step1e')
  }
  function switchToNew() {
    selectRegistrationType(true)
    // Must follow the call above, which starts a delayed move; `goToStep` cancels it and opens the
    // step immediately.
    goToStep('step1n', 1)
  }
  function selectPatient(row: SearchRow) {
    const { id, eligibility } = row
    Object.assign(answers, { selectedPatient: { id }, eligibility, newPatient: detailsOf(row) })
    // Read after the assignment, because `consulted` copies from the answers. Both names start
    // with the same snapshot, but a later save moves only `compared`.
    fromClient = compared = consulted()
    goSoonTo('step1n')
  }

  // Product and eligibility

  function selectPurchaseType(purchaseType: string) {
    Object.assign(answers, { purchaseType, assistiveProduct: null, diabetesProduct: null })
    // Forces fresh document statuses at step4, even if the user ends up with the same case again.
    documentsCase = null
    goSoonTo('step3')
  }
  function selectEligibility(eligibility: string) {
    answers.eligibility = eligibility
    // The steps depend on the answers, so the list is examined only after the new eligibility is
    // set.
    goSoonTo(steps.value.some(({ id }) => id === 'step3a') ? 'step3a' : 'step4')
  }
  function selectDiabetesProduct(product: string) {
    answers.diabetesProduct = product
    goSoonTo('step4')
  }
  function selectAssistiveProduct(group: string) {
    // An unavailable group leaves both the answer and the step as they were.
    if (!isProductAvailable(group))
      return void $dialog.alert('info', '안내', '현재 개발 진행중인 품목입니다.')
    answers.assistiveProduct = group
    goSoonTo('step4')
  }

  // Documents

  /** The case that the document statuses belong to. A new case resets them. */
  let documentsCase: string | null = null
  const currentDocList = computed(() => getDocDefsFor(answers))
  const setAll = (status: 'ready' | 'missing') =>
    void (answers.documents = Object.fromEntries(currentDocList.value.map(({ key }) => [key, status])))

  function initDocuments() {
    // Going back and returning to step4 with an unchanged case keeps the marks already made.
    if (documentsCase === caseKey(answers)) return
    documentsCase = caseKey(answers)
    setAll('missing')
  }
  const readyCount = computed(
    () => currentDocList.value.filter(({ key }) => answers.documents[key] === 'ready').length,
  )
  const missing = computed(() => missingRequired(answers, answers.documents))

  // Saving and starting again

  /** Number of the current consultation. A late response may belong to an earlier one, or to a page that the user has left. */
  let consultation = 0
  const savedCount = ref(0)
  const isSaved = ref(false)
  const isSaving = ref(false)

  // Fills the existing object instead of replacing it, because the returned state refers to it.
  // The snapshot comes after that. For a loaded record of an existing client it also serves as
  // `fromClient`, so switching to a new client can still remove those details.
  function begin(next = blankAnswers()) {
    consultation++
    Object.assign(answers, next)
    compared = consulted()
    fromClient = next.isNew === false ? compared : null
    isSaved.value = isSaving.value = false
  }
  function resetAll() {
    begin()
    // A kept case would make `initDocuments` skip its work if the next consultation has the same
    // case.
    documentsCase = null
    goToStep('start', -1)
  }
  function loadHistory(row: IntakeRecord) {
    begin(answersFrom(row))
    // Marks the loaded statuses as belonging to this case, so going back to step4 does not reset
    // them.
    documentsCase = caseKey(answers)
    goToStep('step5', 1)
  }

  /** Offers to correct the client's card. False: the user wants to correct an answer first. */
  async function saveClient(): Promise<boolean> {
    const { selectedPatient, purchaseType } = answers
    if (!selectedPatient) return true
    // Taken before the dialog. Input made while it is open therefore still counts as a difference
    // at the next save.
    const now = consulted()
    const isDone = await updateClient(selectedPatient.id, compared, now, purchaseType)
    // After the wait another client may be selected, whose own snapshot must not be overwritten.
    if (isDone && answers.selectedPatient === selectedPatient) compared = now
    return isDone
  }

  async function saveRecord() {
    if (isSaved.value || isSaving.value) return
    const sent = consultation
    const record = toRecord(answers)
    isSaving.value = true
    try {
      // Leaving here still runs `finally`, so the user can correct the answer and save again.
      if (!(await saveClient())) return
      await ask('POST /intake/save', record, { silent: true })
      // Counts every stored record, even if a new consultation has begun meanwhile; `isSaved`
      // concerns only the one that was sent.
      savedCount.value++
      if (sent === consultation) isSaved.value = true
      $toast.success('상담 기록이 저장되었습니다.')
    } catch (error) {
      void showFailure(error, '상담 기록 저장 중 오류가 발생했습니다.')
    } finally {
      if (sent === consultation) isSaving.value = false
    }
  }

  /** The order page reads the session storage and opens a new order with these details. */
  async function goToEstimate() {
    // Shares the flag with `saveRecord`, so neither can start while the other is busy.
    if (isSaving.value) return
    const leaving = consultation
    const page = shownPage().name
    isSaving.value = true
    try {
      if (!(await saveClient())) return
    } catch (error) {
      return void showFailure(error, '고객 정보 저장 중 오류가 발생했습니다.')
    } finally {
      if (leaving === consultation) isSaving.value = false
    }
    // The wait may have outlasted the consultation or the page; the user is then not pulled to the
    // order page.
    if (leaving !== consultation || shownPage().name !== page) return
    const { purchaseType, eligibility, assistiveProduct, diabetesProduct, newPatient } = answers
    const { phone, residentNumber, guardianPhone, zipCode, address, addressDetail } = newPatient
    const handoff = {
      name: displayName(answers),
      phone,
      purchaseType,
      assistiveProduct,
      diabetesProduct,
      residentNumber,
      guardianPhone,
      zipCode,
      address,
      addressDetail,
      eligibility,
    }
    sessionStorage.setItem('intakeToOrder', JSON.stringify(handoff))
    await goTo('/order')
    // If the navigation did not take place, the answers stay for another attempt.
    if (shownPage().name !== page) resetAll()
  }

  return reactive({
    answers,
    currentStep,
    direction,
    steps,
    currentStepIndex,
    canGoNext,
    canProceed,
    startIntake: () => goToStep('step1', 1),
    nextStep: () => goBy(1),
    prevStep: () => goBy(-1),
    jumpToStep,
    resetAll,
    selectRegistrationType,
    switchToNew,
    selectPatient,
    selectPurchaseType,
    selectEligibility,
    selectDiabetesProduct,
    selectAssistiveProduct,
    currentDocList,
    setDocStatus: (key: string, status: 'ready' | 'missing') => void (answers.documents[key] = status),
    markAllReady: () => setAll('ready'),
    readyCount,
    missing,
    savedCount,
    isSaved,
    isSaving,
    saveRecord,
    loadHistory,
    goToEstimate,
  })
}
