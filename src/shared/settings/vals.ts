// The texts of the settings with their defaults. The type `SettingsVals` takes its keys from here.

/** The texts that a new shop's settings file holds from the start. */
export const HOST_VALS = {
  whatSell: 'Product/Service',
  qty: '2',
  reminderDays: '1',
  txnType: 'Sales Transaction',
  printingType: 'Text Printing',
  extraLines: '0',
  copies: '1',
  companyName: 'My Business',
  partyName: 'Sample Party Name',
  description: 'Sale Description',
  terms: 'Thanks for doing business with us!',
  reminderMessage: 'Dear {party}, a payment of {balance} is due. Please clear it at your earliest convenience.',
  signatureText: 'Authorized Signatory',
  amountWords: 'Pakistani',
};

/** The texts that reach the settings file when a screen first writes them. */
export const SCREEN_VALS = {
  bankName: '',
  bankAccountNo: '',
  bankIfsc: '',
  companyTin: '',
};
