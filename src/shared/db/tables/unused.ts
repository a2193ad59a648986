/**
 * The other tables of the cloud's schema, which every shop's database has with only an `id`. The system neither reads
 * nor writes them.
 *
 * To put one to use, declare it beside the other tables, and leave its name in this list, from which a published
 * migration is made. Its columns are added to a table that exists:
 *
 *     warehouses: {
 *       since: '0099_warehouses.sqm',
 *       columns: { id: 'INTEGER PRIMARY KEY AUTOINCREMENT' },
 *       later: { '0099_warehouses.sqm': { columns: { name: "TEXT NOT NULL DEFAULT ''" } } },
 *     },
 */
export const UNUSED_TABLES: readonly string[] = `
  accounts_limit account_types acc_account_detail acc_coa acc_income_expence acc_transaction address addresses add_cost_log adjustments_type
  adjustment_log advancehr_custom_data api_keys api_limits api_logs appointment archive archive_items arrears assign_leave attendance attendance_log
  attendance_machines attendance_machine_data banks banks_journal_voucher bank_info bank_wise_discount bank_wise_discount_item blueex_cities bonus
  bookings booking_items booking_logs break_time_attendance calendar captcha cart category_variants cities claim_amount client_dbs closing_items
  combo_items configurations contacts costing cost_center cost_payment cost_payments_log cupon currencies customers_feedback customer_fingerprint_data
  customer_groups customer_log customer_roi_payments customer_settings custom_duty_roaster date_format day_closing_recipe day_register deliveries
  department deposit_log designation diamond_types discount_slabs discount_slab_items dr dropshipping dynamic_tables earned_leave earning easyload
  easyload_companies easyload_items education employee employees_log employee_file employee_log employee_types emp_experience emp_leave emp_penalty
  emp_salary mervio_catalogue mervio_categories mervio_product_categories mervio_visitors expense_log fbr_onboarding financialyear fingerprint_data
  gift_cards gift_card_topups gold_payments goods_sale_type groups halls halls_shifts holiday holiday_exclusion hotel_bookings house_keeping_tasks
  hr_companies hr_duty_roaster hr_employee_log hr_eobi hr_fingerprints increment_salary industries installment_go instalment jewellery_products
  jewelry_diamond_products Jewelry_sale_items jewelry_suspended_bills jewelry_suspended_items jobsheet_items job_sheet kitchen lab_settings lab_tests
  lab_test_items languages language_items late_time_requests leads leads_comments leads_followup leads_steps lead_items lead_types leave_hour_length
  leave_types ledger_emp ledger_hremp ledger_temp leopards_cities loadform loan loan_installment login_attempts login_with_us mapping_products
  mapping_products_categories marquee_shifts medical_claim menu menu_disabled migrations mnp_cities modules monthly_salesman_target notice_period
  notifications offline_pos_serial_no offline_return_sales off_days openingbalance order_ref order_requisition_log otp_code_setup otp_setup
  package_detail pages patient_sale patient_sale_items payment-method payments_log payment_log paypal payroll_emp payroll_logs pay_salary penalities
  penalty_slabs pending_customer pending_data pending_delivery pending_mervio_sales pending_kitchen pending_kitchen_items pending_notsales
  pending_payment pending_purchases pending_purchase_items pending_return_saleitems pending_return_sales pending_sales pending_sale_items
  pending_shipping_labels Persons phone_setting plugins plugin_permissions plugin_youtube_links pos_custom_price pos_register pos_register_items
  pos_settings price_groups printers printer_allocation print_views production production_items production_log production_planning production_recipe
  production_recipe_items production_status products_extra_atrributes product_categories product_logs product_option_groups product_photos
  product_prices product_types product_variants projects projects_log project_worked promises promotion_log purchase_limit purchase_logs recipe
  recipe_items recoveryman_commission_slab recovery_man recursive_payments recursive_sale recursive_sale_items recursive_setting referrer repair_log
  repair_management repair_management_items repair_order repair_status repair_tasks reservetable_bills reserve_table resignations returns return_items
  riders rma_products rma_settings roi_sales_update roi_types rooms rooms_tasks room_categories routes salary_type salesman salesman_commission
  salesman_commission_items salesman_commission_slab salesman_payroll salesman_roi_payments salesman_target salesman_target_items sales_settings
  sale_logs salts scenarios scheduling_whatsapp_message scheme scheme_items scheme_slabs scheme_slab_items services_log sessions shifts shop_settings
  skrill slider sms sms_settings social_media sources stock_counts stock_count_items stores strengths supplier_log suspended_bills suspended_items
  suspend_recall_history sync_delete_products dorvex_brand dorvex_categories dorvex_errors dorvex_product_photos dorvex_temp_accounts
  dorvex_temp_products dorvex_updated_products tables table_types tasks task_assign_users task_execution task_groups task_perform tax_slabs
  tax_slab_items tcs_cities temp_accounts temp_account_logs thermal_printer_allocation tickets ticket_comments ticket_status trade_discount_slab
  trade_discount_slab_items trade_offer_discount transfer_costing transfer_log trax_cities tts_discount users user_logins user_menu user_preferences
  variants vehicle_types waiter_salesman warehouses warehouses_products_variants white_gold wishlist withdrawals working_plans
`
  .trim()
  .split(/\s+/);
