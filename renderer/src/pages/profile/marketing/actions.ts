import { notify, type FieldValues } from '#kit';
import { sendSms, sendWhatsApp } from '#services/files';
import type { ToolKey } from './tools';

interface MarketingOffer {
  code: string;
  /** Percent. */
  discount: number;
  /** Empty for no expiry. */
  validity: string;
}

/** Kept only while this window is open. No sale reads them. */
export const OFFERS: MarketingOffer[] = [
  { code: 'SAVE10', discount: 10, validity: '' },
  { code: 'EIDSPECIAL', discount: 15, validity: '' },
];

interface ToolAction {
  /** Fails with the reason. */
  run(values: FieldValues): unknown;
  /** Says what was done, and what the user still has to do. */
  successMessage: string;
}

const NOTE_OFFER: ToolAction = {
  run({ code = '', discount = '', validity = '' }) {
    OFFERS.push({ code, discount: Number(discount), validity });
    notify('Promotional offer created');
  },
  successMessage: "Noted until TAVO closes. It doesn't apply at the checkout.",
};

const PREPARE_MESSAGE: ToolAction = {
  run: ({ channel, message }) => (channel === 'SMS' ? sendSms : sendWhatsApp)({ text: message }),
  successMessage: 'Your message is ready in WhatsApp. Choose who gets it and send it there.',
};

export const actionOf = (tool: ToolKey): ToolAction => (tool === 'offers' ? NOTE_OFFER : PREPARE_MESSAGE);
