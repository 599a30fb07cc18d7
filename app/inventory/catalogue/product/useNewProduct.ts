import { computed, reactive, ref, shallowRef, toRaw } from 'vue'
import { $dialog, ask, openScreen, tellFailure, $toast } from '@/core'
import {
  fetchCategories,
  findCategory,
  subcategoriesOf,
  type Choice,
  type ProductCategory,
} from '../categories/category-tree'
import { OXYGEN_RENTS, totalOf } from '../stock-item'
import {
  faultOf,
  isOxygenProduct as isOxygen,
  lacksRent,
  newProduct,
  registrationOf,
  type Picture,
} from './new-product'

/** The entry of a new stock item with its categories and picture. */
export function useNewProduct() {
  const product = reactive(newProduct())
  const allCategories = shallowRef<ProductCategory[]>([])
  const selectedCategory1 = ref<Choice>('')
  const selectedCategory2 = ref<Choice>('')
  const picture = shallowRef<Picture | null>(null)
  const imagePreview = ref('')
  const isSaving = ref(false)

  const category2List = computed(() => subcategoriesOf(allCategories.value, selectedCategory1.value))
  const chosen = computed(() => ({
    first: findCategory(allCategories.value, selectedCategory1.value),
    second: findCategory(category2List.value, selectedCategory2.value),
  }))
  const isOxygenProduct = computed(() => isOxygen(chosen.value))
  const computedAllQuantity = computed(() => totalOf(product))

  async function fetchAllCategories() {
    try {
      allCategories.value = await fetchCategories()
    } catch (error) {
      await tellFailure(error, '카테고리 데이터를 불러오는데 실패했습니다.')
    }
  }
  void fetchAllCategories()

  function chooseCategories(first: Choice, second: Choice = '') {
    selectedCategory1.value = first
    selectedCategory2.value = second
    // Another item than a concentrator has no kind.
    if (!isOxygenProduct.value) product.name2 = ''
  }

  function onOxygenTypeChange() {
    product.price2 = OXYGEN_RENTS[product.name2] ?? product.price2
  }

  async function openCategories() {
    const added = await openScreen('product-category', {
      onCategoryUpdated: fetchAllCategories,
    })
    if (added || !allCategories.value.length) await fetchAllCategories()
    if (added) chooseCategories(added.category1Id, added.category2Id)
  }

  async function searchImage() {
    const found = await openScreen('image-search', {
      initialSearchQuery: product.name3,
    })
    if (!found) return
    picture.value = { url: found.url, title: found.title }
    imagePreview.value = found.thumbnail
    await $dialog.alert('success', '성공', '이미지가 선택되었습니다.', { brief: true })
  }

  function setPicture(file: File | null, preview = '') {
    picture.value = file && { file }
    imagePreview.value = preview
  }

  const content = () => JSON.stringify([toRaw(product), selectedCategory1.value, imagePreview.value.length])
  const untouched = content()
  const isTouched = () => content() !== untouched

  /** Answers whether the item has been registered and the user has read so. */
  async function addNewProduct(): Promise<boolean> {
    if (isSaving.value) return false
    const fault = faultOf(product, chosen.value)
    if (fault) {
      await $dialog.alert('warning', '입력 오류', fault)
      return false
    }
    isSaving.value = true
    try {
      const item = registrationOf(product, chosen.value, picture.value)
      await ask('POST /registerProducts', item, { silent: true })
    } catch (error) {
      isSaving.value = false
      await tellFailure(error, '품목 등록 중 오류가 발생했습니다.')
      return false
    }
    await $dialog.alert('success', '성공', '신규 품목이 성공적으로 등록되었습니다.')
    if (lacksRent(product)) {
      $toast.warning(
        '대여가가 비어 있습니다',
        '주문서에 대여로 담으면 0원으로 들어갑니다. 품목 상세에서 대여가를 입력해 주세요.',
      )
    }
    return true
  }

  return {
    product,
    allCategories,
    category2List,
    selectedCategory1,
    selectedCategory2,
    picture,
    imagePreview,
    isSaving,
    isOxygenProduct,
    computedAllQuantity,
    chooseCategories,
    onOxygenTypeChange,
    openCategories,
    searchImage,
    setPicture,
    isTouched,
    addNewProduct,
  }
}
