/*
 * Gives components the category tree as a query with a shared failure text.
 */
import { useQuery } from '@/shell/ui'
import { fetchCategories } from './category-tree'

export const useCategoryTree = () => useQuery(fetchCategories, '카테고리 목록을 불러오는데 실패했습니다.')
