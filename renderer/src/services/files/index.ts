// Choosing, saving and showing files, and reaching people outside the program. Callers never ask which build they run
// in.
export { pickAttached, pickFile, pickFileWeb } from './pickFiles';
export { saveFile } from './saveFile';
export { pickStoredImage, useStoredImage } from './storedImages';
export { buildWhatsAppUrl, openExternal, sendEmail, sendSms, sendWhatsApp } from './contactLinks';
export {
  clearGmailAccount,
  getGmailAccount,
  isGmailSendAvailable,
  saveGmailAccount,
  sendReminderEmail,
  sendReminderEmails,
} from './gmail';
