import type { Language } from "../../../core/messages/languages";

const texts = (qrTitle: string, qrSubtitle: string, qrCloseButtonLabel: string) => ({
  qrTitle,
  qrSubtitle,
  qrCloseButtonLabel,
});
const TITLE = "Augmented Reality";

/** The texts of the AR popups, which keep their line breaks. */
export const AR_TRANSLATIONS: Readonly<Partial<Record<Language, ReturnType<typeof texts>>>> = {
  EN: texts(TITLE, "Point your camera at the QR code. Tap the banner that appears on your screen.", "Close"),
  ES: texts(TITLE, "Apunte su cámara al código QR, luego toque el mensaje que aparece.", "Cerrar"),
  FR: texts(
    TITLE,
    "Dirigez votre appareil photo vers le code QR. Appuyez sur la bannière qui apparaît sur votre écran.",
    "Fermer",
  ),
  DE: texts(
    TITLE,
    "Richte deine Kamera auf den QR-Code und tippe dann auf die eingeblendete Mitteilung.",
    "Schließen",
  ),
  HE: texts("מציאות רבודה", "כוון את המצלמה אל קוד ה-QR.\nהקש על הבאנר שמופיע על המסך שלך.", "סגור"),
  IT: texts(
    TITLE,
    "Punta la fotocamera verso il codice QR, quindi tocca il messaggio che appare.",
    "Chiudere",
  ),
  LT: texts(
    "Papildyta Realybė",
    "Nukreipkite kamerą į QR kodą. Paspauskite ekrane rodomą reklamjuostę.",
    "Uždaryti",
  ),
  RU: texts(TITLE, "Наведите камеру на QR-код, затем нажмите на появившееся сообщение.", "Закрыть"),
  PT: texts(
    "Realidade Aumentada",
    "Aponte sua camera para o QR code e clique na mensagem na tela.",
    "Fechar",
  ),
  JA: texts(
    "AR (拡張現実)",
    "上記QRコードを読み取り、その後画面に表示されるバナーをタップしてください。",
    "閉じる",
  ),
};
