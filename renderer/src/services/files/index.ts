// Choosing, saving and showing files, and reaching people outside the program. Callers never ask which build they run
// in.
export { pickFile, pickFileWeb, pickImage, pickPhoto, type PhotoSource, type PickedFile } from './pickFiles';
export { downloadBase64Web, saveFile } from './saveFile';
export { pickStoredImage, resolveStoredImage, saveStoredImage, useStoredImage } from './storedImages';
export {
  buildWhatsAppUrl,
  normalizePhone,
  openExternal,
  sendEmail,
  sendSms,
  sendWhatsApp,
  type Message,
} from './contactLinks';
export { clearGmailAccount, getGmailAccount, isGmailSendAvailable, saveGmailAccount, sendReminderEmail } from './gmail';
