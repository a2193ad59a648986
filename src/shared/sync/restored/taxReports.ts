// The tax authority knows the sales that were reported to it, whatever became of the shop's books, and must not hear of
// one twice. So each restore notes the fiscal numbers of the books that it replaces, also for backups that are restored
// later.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { REPORTED_SALE_NUMBERS, type LastSaleNumbers } from '../../erp/read/saleNumbers';
import { raiseSaleNumbers } from '../../erp/write/saleNumbers';
import { linkedCloudBooks, type AttachedBooks } from '../cloudBooks';
import { goesOnFromBackup, nameOfSale } from '../origins';
import { haveSameKeys } from '../sameBooks';

/** In `app_kv`, before the name that a sale keeps when it is edited. */
const PREFIX = 'tax.reported.';

/** Gives the restored sales the fiscal numbers that the attached books know. */
export async function keepTaxReports(exec: ErpExecutor): Promise<void> {
  const noted = async (books: AttachedBooks): Promise<SqlStatement> => ({
    sql: `INSERT OR REPLACE INTO main.app_kv (key, value)
      SELECT '${PREFIX}' || ${await nameOfSale(exec, books)}, json_array(date, tax_authority_invoice_no, tax_authority_total, tax_authority_tax)
      FROM ${books}.sales WHERE tax_authority_status = 'synced'`,
  });
  const [own, theirs] = [await linkedCloudBooks(exec), await linkedCloudBooks(exec, 'cloud')];
  const isSameCloud = own === theirs;
  const areOfOneShop = (own !== null && isSameCloud) || (await haveSameKeys(exec)) || (await goesOnFromBackup(exec));
  const reported = `tax_authority_status = 'synced', tax_authority_error = NULL`;
  await exec.writeTx([
    {
      sql: `INSERT OR REPLACE INTO main.app_kv (key, value) SELECT key, value FROM cloud.app_kv WHERE key GLOB '${PREFIX}*'`,
    },
    await noted('cloud'),
    {
      sql: `UPDATE main.sales SET ${reported}, tax_authority_invoice_no = known.value ->> 1,
          tax_authority_total = coalesce(known.value ->> 2, sales.tax_authority_total),
          tax_authority_tax = coalesce(known.value ->> 3, sales.tax_authority_tax)
        FROM app_kv AS known WHERE known.key = '${PREFIX}' || ${await nameOfSale(exec, 'main')}
          AND known.value ->> 0 IS sales.date AND sales.tax_authority_status <> 'synced'`,
    },
    // Another till's books have the sale under a name of their own, if it was edited there.
    ...(isSameCloud
      ? [
          {
            sql: `UPDATE main.sales SET ${reported}, tax_authority_invoice_no = known.tax_authority_invoice_no,
                tax_authority_total = known.tax_authority_total, tax_authority_tax = known.tax_authority_tax
              FROM cloud.sales AS known WHERE known.remote_id = sales.remote_id
                AND known.tax_authority_status = 'synced' AND sales.tax_authority_status <> 'synced'`,
          },
        ]
      : []),
    // Another shop's numbers have nothing to do with these.
    ...(areOfOneShop ? await raiseNumbers(exec) : []),
  ]);
}

/** The next sale gets a number that was never reported in the replaced books either. */
async function raiseNumbers(exec: ErpExecutor): Promise<SqlStatement[]> {
  const [noted] = await exec.query<{ value: string }>('SELECT value FROM cloud.app_kv WHERE key = ?', [
    REPORTED_SALE_NUMBERS,
  ]);
  return noted ? [raiseSaleNumbers(REPORTED_SALE_NUMBERS, JSON.parse(noted.value) as LastSaleNumbers)] : [];
}
