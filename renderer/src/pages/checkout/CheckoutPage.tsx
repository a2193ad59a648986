import { SHOP_OUTLETS } from '#forms/bill/outlets';
import { PosPage } from './PosPage';

/** The checkout, with what becomes of its sales. */
export const CheckoutPage = () => <PosPage {...SHOP_OUTLETS} />;
