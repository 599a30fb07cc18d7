/** Written by `npx vitest run -u --project unit bridge/server/field-kinds.test.ts`. */
export const FIELD_KINDS = {
  number: `
    _orderId _oxygenDataId activeRentals adjustCount affectedRows after alarm_working all_quantity amount applied
    as_id as_order_id as_status auto_send available b_product_id basic_cnt before billed_amount bloodSugarCount
    blood_count buyprice canceled canceledAmount catalogShopPrice category1Id category2Id claimId client_id
    collected_amount commentId comment_count company_key companykey count currentPage current_page cutoffHour days
    deadlineHour deliveryStatus delivery_method delivery_status delivery_time deviceAssigned deviceOverlaps
    deviceReassigned deviceUpdated device_replaced diabetesDataId discount_cnt done edu_check_emergency
    edu_check_other edu_check_usage enabled errors exclude_holiday failCount failed failedCount favorite_cnt
    folder_id gas_item1 gas_item2 gas_item3 gas_item4 gas_item5 gas_item6 gas_item7 general_cnt group_id
    hub_product_id id inCount insertId inserted insulinInjectionCount insulin_count is_partial is_returned
    itemCount keptOverlapClaimCount keptPendingCombinedCount linked matched maxPageNum max_count medical_cnt
    missingSupplyPrice month monthAmount narrowedClaimCount needsReview nhis_amount nhis_count noRegNumCount
    non_benefit_assistance_cnt non_benefit_basic_cnt non_benefit_chasangwi_cnt non_benefit_diabetes_cnt
    non_benefit_general_cnt non_benefit_medical_cnt non_benefit_oxygen_cnt non_severe_disability notFound
    notuse_cnt num orderId order_id original_order_id other outCount oxy_num oxygenDataId oxygenNum oxygen_item1
    oxygen_item2 oxygen_item3 oxygen_item4 oxygen_item5 parent_id pastRenterReturned patient_id paymentAmount
    paymentDays payment_days pendingWithdrawals perf_check_alarm perf_check_cleaning perf_check_equipment
    piece_quantity pieces_per_box presc_inst_same previous_same price price2 price3 processedRowsTruncated
    productInserted productStatus product_id product_set_id quantity quantityChange recipientId recipientsExisting
    recipientsInserted recipientsSkipped removedDuplicateClaimCount renewal_home renewal_mobile rentalStatus
    rental_id rental_status rented rentprice replacement_count req_amt requested resultHour return_id
    return_order_id return_status return_type row rowIndex rowsDuplicated rowsFailed rowsInserted rowsNoRegNum
    rowsProcessed rowsSkipped rowsSucceeded rowsUpdated safety saved savedCount send_count send_hour send_minute
    severe_disability share sheetNum shipping skipped status status_cnt stockCount stock_quantity successCount
    supplyprice temporary todayAmount todayClaims todayOrders todayRevenue total totalAmount totalErrors
    totalItems totalOrders totalPages totalProducts totalRows totalSaved totalTargets totalValue total_amount
    total_count total_order_count total_page total_pages total_price total_quantity trashCount txState
    updatedOrderIds use_cnt userNum visit_type wait weekAmount
`,
  flag: `
    allCompleted beforeCutoff continuous_glucose deposit_done existing exists favorite hasAssistanceProduct
    hasDiabetesProduct hasExistingAs hasExistingReturn hasMore hasOxygenGenerator hasRentalProduct hasSetProduct
    imageError isAdmin isAlreadyPending isAlreadyShared isCatalogItem isHubProduct isLoggedIn isMember isNew
    isNonBenefit isReturned isSet isSetItem isSuperadmin is_canceled is_out_of_stock is_rented ok
    online_sale_blocked pinned privacy_agree processing readStatus recipientExists resolved sessionReplaced
    third_party_agree useCGM
`,
  text: `
    ApprovalNumber BankAccountNum CONTENT1 CREATED_AT CUSNM CardNumber CardType ContactName Email ID MOBILENO Memo
    MerchantName PAYDAY PAYITEMNM PAYMASDT RCPENDDT RCPSTARTDT RECEIPTNO REGDT RESIDNO RESULTCD RESULTMSG TEL TRNO
    TransDT TransOffice TransRefKey TransRemark1 TransType TransactionType UseDate VANO VANOBNKCD acc
    account_holder account_name account_no account_number account_resident action action_date actions_taken
    address address2 address2Detail address2detail addressDetail address_detail address_detail2 address_num
    addressdetail addressnum addressnum2 alarm ampere apiType applicant_mobile applicant_name applicant_phone
    apply_date apply_type area as_date as_request_note as_start_date assistance_device_category
    assistance_device_name assistiveProduct authUrl auto_send_message b_name0 b_name1 b_name2 b_name3 b_name4
    background_url bankName bankSendDate bank_accout bank_admin bank_name bank_nm bank_number bank_phone
    bank_resident bank_username barcode barobillAddr1 barobillBizClass barobillBizType barobillCEOName
    barobillCorpName barobillCorpNum barobillEmail barobillID barobillMemberName barobillPWD barobillTEL
    barobill_api_key barobill_id base64Data bcode bill_id billingMonth birth6 birth_date bnum business cancel_date
    cancel_manager cancel_reason care_institution_name care_institution_no cash_receipt cash_receipt2
    cash_receipt_date cash_receipt_date2 catalogImageUrl catalogName catalogSource catalogSourceUrl catalog_name
    catalog_option catalog_source category category_end_date category_start_date causeText center_name centername
    ceo_email ceo_name ceo_phone certificate_id certificate_pw cgm_coefficient_variation cgm_glucose_average
    cgm_hba1c_test_date cgm_hba1c_test_value cgm_lot cgm_monitoring_end_date cgm_monitoring_start_date
    cgm_standard_deviation cgm_wearing_days cgm_wearing_ratio changeReason changeType check_date claimStatus
    claim_completed_at claim_completed_date claim_display_status cnum color comment comment_memo company
    company_bnum company_certificate_id company_certificate_pw company_cnum company_email company_fax
    company_features company_name company_phone completeDT content contract_date contract_period country
    crawled_at createdAt created_at customerName customer_name customer_type data date deadlineDate deleted_at
    delivery_date delivery_request department deposit_date deposit_ref_key detail_images deviceRefreshError
    deviceTypes device_lr device_model device_name device_number device_type diabetesProduct diabetesType
    diabetes_date diabetes_end diabetes_start diabetes_type disability_name diseaseCode disease_code disease_name
    disinfectant disinfection doctorLicense doctor_license_no doctor_name doctor_number document_number documents
    dust_removal edu_date eligibility email endDt end_date error existingProducts expected_delivery_date
    exterior_cleaning failure_reason failure_step fax fax_number fileName file_name file_type file_url files
    first_rental_date flow_meter flow_rate folder_name formatted_updated_at fromName gender guarantee_institution
    guard_name guard_resident guard_target guardianPhone guardname guardtarget hashtags historyCategory
    historyType history_type holder_birth holder_business_no holder_name holder_phone holder_relation
    home_contract_end_date home_contract_start_date home_count home_end_date home_oxygen_number home_product_name
    home_start_date hp_no hub_name1 icode id_no image imageUrl image_url img industry inferText initialPassword
    insp_care_institution_name insp_care_institution_no insp_doctor_license_no insp_doctor_name
    insp_pure_tone_left insp_pure_tone_right insp_speech_disc_left insp_speech_disc_right inspection_date
    inspection_result inspection_type inspector inspector_confirm inspector_sign install_confirm_time install_date
    install_hope_time insulinType insulin_type issuance_type itemNames item_code item_name item_quantities
    judgment kepco_apply_date key kind label lastCrawledAt lastUpdateDate last_saved_at latest_comment link
    location login_id login_pw logistics_order_number main_image_url manager manager_name manufacture_date
    manufacture_no manufacturer_name matchMethod medical_aid_institution medical_institution_code memberId
    memberName member_id member_name memo message messageNo message_no method mgt_key mgt_key2 mgt_key3
    mobile_contract_end_date mobile_contract_start_date mobile_count mobile_end_date mobile_oxygen_number
    mobile_product_name mobile_start_date model_name msgno name name0 name1 name2 name3 name4 name_tag
    newAccountNo newReplaceDate newStatus next_replacement_date noise noise_level note notes noti_type number
    o2_concentration oldAccountNo oldOxyNumber options order_address order_address_detail order_key order_name
    order_name_tag order_oxygen_end order_oxygen_start order_type orderdate org_address org_bank_desc
    org_business_no org_ceo_name org_name original_name original_order_date original_order_name originalname
    ot_address ot_addressdetail ot_number ot_phone1 ot_phone2 ot_resident oxyName oxyNumber oxy_memo oxy_name
    oxy_names oxy_number oxy_numbers oxy_rental_end oxy_rental_name oxy_rental_start oxy_types
    oxy_valid_start_date oxygen_concentration oxygen_date oxygen_end oxygen_first_start oxygen_start oxygen_type
    paidAt patient_address patient_confirm patient_name patient_phone patient_sign patient_ssn patient_status
    patient_type payer_no payment paymentDate paymentStatus paymentType payment_amount payment_method
    payment_status payment_type pcode period_label phone phone1 phone2 pitem pname popbillCorpNum popbill_api_key
    popbill_id presc_pure_tone_left presc_pure_tone_right presc_speech_disc_left presc_speech_disc_right
    prescriptionDate prescription_date primary_filter productCondition productKind productName product_barcode
    product_bcode product_condition product_name product_names product_serial_number provider_callcenter
    provider_name provider_phone purchaseDate purchaseType purchase_date ranker rcgt reason reasons receiptNum
    receiptNumList receipt_type recipientCustomerType recipient_sub_type regDT registDate registrationNumber
    reject_category reject_reason remark remarks rental_end rental_start rental_type replace_date replacement_date
    replacement_part requester_bnum requester_ceo requester_name resident residentNumber resident_number
    resultDate retrievalDate retrieve_date returnDate returnManager returnReason returnSkippedReason return_date
    return_reason return_request_note return_start_date role scheduleEnd scheduleStart schedule_type searchDt
    secondary_filter selected_target set_item_id set_name set_names shop_order_number sign_applicant
    sign_applicant_img sign_holder sign_holder_img site_id source source_category source_code source_url
    specialistLicense specialist_number standard_code start_date start_dt start_month start_year state statusText
    sub_category sub_type sub_type_changed_date submitID suspension_action suspension_action_date
    suspension_category suspension_reason tag target target_bnum target_name tax tax_invoice tax_invoice2
    tax_invoice_date tax_invoice_date2 tel templateCode text thebillApiKey thebillId thebill_api_key thebill_id
    thumbUrl thumbnail time title toName token transfer_reason txt type type_code type_name unified_category
    updated_at uploadDate url useStartDate use_start_date userId user_name user_phone vibration visit_cycle
    visit_date withdraw_date withdraw_day zipCode 가상계좌
`,
  list: `
    activeOrders announcements approvals assistance b_productlist categories categoryRevenue collectionStatus
    columns companies company_features contacts contentsList dates delegation detailList details deviceTypes
    diabetes dimensions existingProducts failedResults failedRows failures fields files imageUrls images incoming
    invalidRows itemNames items list logs mappedData matchedRows members nameMismatchRows nameOnlyRows newOrders
    newRows notuse_list orders otherActiveOrders outgoing oxygen partialReturns pastRenterReview prescriptions
    processedRows products reasons receiptNumList recipients remarks rentals repeatCustomers result
    returnedClients returnedNumbers revenueTrend rows set_items skipRows skippedOrders status_cnt stockWarnings
    subcategories terminated topCompanies topProducts transactions uncertain unmatchedRows updateRows
    updatedOrderIds use_list values variants visit_rows warnings
`,
}
