/*
 * Maps names to functions that import a component, so a component's module is fetched when its
 * function is first called and comes from the module cache afterwards. `routes.ts` takes its
 * components from `pages`, while `screens` is keyed by `ScreenName`. `satisfies` checks both
 * objects without widening them: the type of each import survives, and `screens.test.ts` derives
 * the props of a component from it. For `screens` it also demands an entry for every `ScreenName`
 * and rejects a key that is not one. The import paths must stay literal strings, because the
 * bundler finds and splits the modules by them.
 */
import type { ScreenName, ScreenSource } from '@/core/screens'

/**
 * Where every screen is: `() => import('./orders/list/OrderPage.vue')` loads it on first use. One that is to come stands here
 * as `pending` (`core/screens.ts`) with its name and the folder that it goes to.
 */

/** Pages that have an address of their own (see `routes.ts`). */
export const pages = {
  // Visitors without a valid token are sent here from `/`, so its route must keep `requiresAuth:
  // false`. It is not built with `kept`, and therefore does not ask for its state to be kept.
  LoginPage: () => import('./shell/login/LoginPage.vue'),
  // The address `/` redirects here when the token is valid. The route's name, `OrderPage`, is also
  // what `KestroCsWidget.ts` compares with to decide whether the support chat is visible, so
  // renaming the route would hide the chat on the order page as well.
  OrderPage: () => import('./orders/list/OrderPage.vue'),
  // `/inventory` redirects to `/productlist`, so both addresses end at one route and share the
  // same kept page.
  ProductList: () => import('./inventory/stock/list/ProductList.vue'),
  // The route is named `Rental`, not `RentalPage`. Navigation by name has to use the route's name,
  // since vue-router does not know the keys of this object.
  RentalPage: () => import('./rentals/list/RentalPage.vue'),
  PaymentPage: () => import('./payments/PaymentPage.vue'),
  // Its address `/claim` is a prefix of others such as `/claim/list`, but those are sibling routes
  // and not children. Opening one of them replaces this page instead of rendering inside it.
  ClaimPage: () => import('./claims/oxygen/board/ClaimPage.vue'),
  ClaimListPage: () => import('./claims/history/ClaimListPage.vue'),
  ClaimGroup: () => import('./claims/groups/ClaimGroup.vue'),
  // Its address is `/claim/dashboard` although the component lies under `care`. Folders and
  // addresses are grouped independently, so moving the component changes only this path and leaves
  // the address alone.
  CareDashboardPage: () => import('./care/board/CareDashboardPage.vue'),
  // Also reached through `/claim/workspace`, which redirects to `/claim/diabetes`. If that address
  // changes, the redirect in `routes.ts` has to change with it.
  DiabetesDashboardPage: () => import('./claims/diabetes/board/DiabetesDashboardPage.vue'),
  // Also reached through `/claim/assistive-workspace`. vue-router matches the whole path, so the
  // route `/claim/assistive` does not catch the longer address by itself and the redirect is
  // needed.
  AssistiveDeviceDashboardPage: () => import('./claims/assistive/board/AssistiveDeviceDashboardPage.vue'),
  // Lies in the folder of the payments page but has an address of its own, `/account`, which is
  // independent of `/payment`. Each of the two pages is therefore kept separately.
  AccountPage: () => import('./payments/accounts/AccountPage.vue'),
  ManageCompany: () => import('./clients/institutions/ManageCompany.vue'),
  ManageClient: () => import('./clients/list/ManageClient.vue'),
  ManageMigration: () => import('./migration/ManageMigration.vue'),
  ManageData: () => import('./admin/statistics/ManageData.vue'),
  ManageSystem: () => import('./admin/system/ManageSystem.vue'),
  // Serves two routes. `/manage/partner` shows it with the header and keeps its state, while
  // `/partner/orders` hides the header and does not ask for keeping. A change to the component has
  // to work in both settings.
  PartnerOrderPage: () => import('./admin/partner-orders/PartnerOrderPage.vue'),
  AnnouncementPage: () => import('./admin/announcements/AnnouncementPage.vue'),
  // Its route comes from `kept`, which sets no `requiresAuth`. Unlike `/login`, the intake page is
  // thus not declared accessible without a token.
  IntakePage: () => import('./clients/intake/IntakePage.vue'),
} satisfies Record<string, ScreenSource>

/** Screens that open over a page: `openScreen('client-picker')`. Each area's `screens.ts` says what they take. */
export const screens = {
  // Orders
  'order-form': () => import('./orders/entry/OrderUpPage.vue'),
  'order-detail': () => import('./orders/detail/OrderModifyPage.vue'),
  'bulk-order': () => import('./orders/bulk/BulkOrderPage.vue'),
  'claim-calculator': () => import('./orders/calculator/ClaimCalculationPopup.vue'),
  'client-picker': () => import('./orders/pickers/ClientGetModal.vue'),
  'institution-picker': () => import('./orders/pickers/CompanyGetModal.vue'),
  'product-picker': () => import('./orders/pickers/ProductGetPage.vue'),
  'catalog-item': () => import('./orders/pickers/CatalogDetailModal.vue'),
  'purchase-order': () => import('./inventory/catalogue/purchase/PurchaseOrderModal.vue'),
  // Claims
  'oxygen-claim': () => import('./claims/oxygen/form/ClaimInfoModal.vue'),
  'next-claims': () => import('./claims/oxygen/schedule/BulkNextClaimSelectModal.vue'),
  'recent-claims': () => import('./claims/oxygen/schedule/RecentClaimsModal.vue'),
  'diabetes-claim': () => import('./claims/diabetes/form/DiabetesClaimInfoModal.vue'),
  'assistive-claim': () => import('./claims/assistive/form/AssistanceClaimInfoModal.vue'),
  'diabetes-register': () => import('./claims/diabetes/register/DiabetesNhisRegisterModal.vue'),
  'claim-stages': () => import('./claims/oxygen/board/BulkStageChangeModal.vue'),
  'claim-files': () => import('./claims/oxygen/board/BulkFileUploadModal.vue'),
  'run-patients': () => import('./claims/batch/AutomationPatientSelectModal.vue'),
  'diabetes-run-patients': () => import('./claims/diabetes/board/DiabetesAutomationSelectModal.vue'),
  'run-check': () => import('./claims/batch/AutomationValidationModal.vue'),
  // Care
  'claim-papers': () => import('./care/board/ClaimPapersModal.vue'),
  'care-card': () => import('./care/windows/card/OxygenCareModal.vue'),
  'basic-recipient': () => import('./care/basic-recipients/BasicRecipientRegisterModal.vue'),
  'inspection-targets': () => import('./care/windows/targets/InspectionAddModal.vue'),
  'inspection-sheet': () => import('./care/windows/sheet/InspectionSheetEditModal.vue'),
  'returned-device': () => import('./care/windows/returned/RetrievalInspectionModal.vue'),
  'document-patients': () => import('./care/windows/documents/DocExportPatientSelectModal.vue'),
  'care-papers': () => import('./care/windows/documents/DocPreviewModal.vue'),
  // Documents
  'document-issuance': () => import('./documents/claim/DocumentIssuanceModal.vue'),
  'bulk-issuance': () => import('./documents/bulk/BulkModal.vue'),
  'order-documents': () => import('./documents/order/OrderDocumentsModal.vue'),
  'order-papers': () => import('./documents/papers/OrderPapersModal.vue'),
  'basic-documents': () => import('./documents/messages/basic/BasicDocumentOutputModal.vue'),
  'branch-fax': () => import('./documents/messages/branch/BranchModal.vue'),
  'expiry-message': () => import('./documents/messages/AutoSendMessageModal.vue'),
  'file-detail': () => import('./documents/files/FileDetailModal.vue'),
  'required-documents': () => import('./documents/messages/board/RequiredDocumentsModal.vue'),
  'quick-client': () => import('./documents/messages/board/RecipientRegistrationModal.vue'),
  'send-message': () => import('./documents/messages/SmsSendModal.vue'),
  'contract-documents': () => import('./documents/contracts/ContractModal.vue'),
  'care-cost-claim': () => import('./documents/care-cost/OxygenClaimModal.vue'),
  'electricity-discount': () => import('./documents/electricity/ElectricityDiscountModal.vue'),
  'electricity-cancel': () => import('./documents/electricity/ElectricityCancelModal.vue'),
  'signature-pad': () => import('./shell/papers/signature/SignaturePad.vue'),
  // Rentals
  'rental-detail': () => import('./rentals/detail/OrderRentalPage.vue'),
  'rental-management': () => import('./rentals/bulk/RentalManagementModal.vue'),
  'oxygen-history': () => import('./rentals/devices/OxygenHistoryModal.vue'),
  'oxygen-replacement': () => import('./rentals/devices/OxygenReplacementModal.vue'),
  // Payments
  'virtual-account': () => import('./payments/accounts/VirtualAccountModal.vue'),
  'cms-member': () => import('./payments/members/CmsMemberModal.vue'),
  'cms-withdrawal': () => import('./payments/withdrawals/CmsWithdrawalModal.vue'),
  'cms-agreement': () => import('./payments/application/CmsAgreementFormModal.vue'),
  // Inventory
  'product-detail': () => import('./inventory/stock/detail/ProductDetail.vue'),
  'product-form': () => import('./inventory/catalogue/product/ProductAddModal.vue'),
  'product-category': () => import('./inventory/catalogue/categories/CategoryModal.vue'),
  'product-set': () => import('./inventory/catalogue/sets/SetModal.vue'),
  'stock-places': () => import('./inventory/stock/list/LocationAddModal.vue'),
  'warehouse-plan': () => import('./inventory/plan/DrawingManagementModal.vue'),
  'stock-prices': () => import('./inventory/stock/bulk/PriceEditModal.vue'),
  'stock-targets': () => import('./inventory/stock/bulk/TargetEditModal.vue'),
  'price-tags': () => import('./inventory/stock/tags/QRprintModal.vue'),
  'location-tags': () => import('./inventory/stock/tags/LocationPrint.vue'),
  'image-search': () => import('./inventory/catalogue/images/ImageSearchModal.vue'),
  // Clients and administration
  'client-form': () => import('./clients/form/RegisterRecipientsModal.vue'),
  'client-grid': () => import('./clients/grid/BulkEditClientsModal.vue'),
  'bulk-match': () => import('./clients/bulk/BulkMatchModal.vue'),
  'bulk-target-change': () => import('./clients/bulk/BulkTargetModal.vue'),
  'institution-form': () => import('./clients/institutions/RegisterCompanyModal.vue'),
  'institution-types': () => import('./clients/institutions/CompanyTypeModal.vue'),
  'catalog-account': () => import('./admin/shop-accounts/CatalogAccountModal.vue'),
  'service-connections': () => import('./admin/services/ApiModal.vue'),
} satisfies Record<ScreenName, ScreenSource>
