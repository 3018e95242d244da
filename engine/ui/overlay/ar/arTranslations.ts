/*
 * Holds the wording of the QR and failure popups by language, as plain data without logic. The
 * popups ask their translator for these texts by key, and the close label serves all three popups
 * despite its prefix. A line break inside a text, as in the Hebrew subtitle, is part of the layout
 * and should survive editing. The notice for devices without AR has its heading and text in its
 * own class, so changing them here isn't possible.
 */
import type { Language } from "../../../core/messages/languages";

/**
 * A language may be absent from the table, but one that is present needs all five texts, so a new
 * key fails type checking until each of the ten languages has it. The popups pass their keys as
 * plain strings, which this type doesn't check: after renaming a key here, change it there by
 * hand.
 */
type Key = "qrTitle" | "qrSubtitle" | "qrCloseButtonLabel" | "failureTitle" | "failureSubtitle";

/** The texts of the AR popups, which keep their line breaks. */
export const AR_TRANSLATIONS: Readonly<Partial<Record<Language, Record<Key, string>>>> = {
  EN: {
    qrTitle: "Augmented Reality",
    qrSubtitle: "Point your camera at the QR code. Tap the banner that appears on your screen.",
    qrCloseButtonLabel: "Close",
    failureTitle: "AR couldn't be prepared",
    failureSubtitle: "Check your connection and try again.",
  },
  ES: {
    qrTitle: "Augmented Reality",
    qrSubtitle: "Apunte su cámara al código QR, luego toque el mensaje que aparece.",
    qrCloseButtonLabel: "Cerrar",
    failureTitle: "No se pudo preparar la RA",
    failureSubtitle: "Compruebe su conexión e inténtelo de nuevo.",
  },
  FR: {
    qrTitle: "Augmented Reality",
    qrSubtitle:
      "Dirigez votre appareil photo vers le code QR. Appuyez sur la bannière qui apparaît sur votre écran.",
    qrCloseButtonLabel: "Fermer",
    failureTitle: "Impossible de préparer la RA",
    failureSubtitle: "Vérifiez votre connexion et réessayez.",
  },
  DE: {
    qrTitle: "Augmented Reality",
    qrSubtitle: "Richte deine Kamera auf den QR-Code und tippe dann auf die eingeblendete Mitteilung.",
    qrCloseButtonLabel: "Schließen",
    failureTitle: "AR konnte nicht vorbereitet werden",
    failureSubtitle: "Prüfe deine Verbindung und versuche es noch einmal.",
  },
  HE: {
    qrTitle: "מציאות רבודה",
    qrSubtitle: "כוון את המצלמה אל קוד ה-QR.\nהקש על הבאנר שמופיע על המסך שלך.",
    qrCloseButtonLabel: "סגור",
    failureTitle: "לא ניתן להכין את המציאות הרבודה",
    failureSubtitle: "בדוק את החיבור ונסה שוב.",
  },
  IT: {
    qrTitle: "Augmented Reality",
    qrSubtitle: "Punta la fotocamera verso il codice QR, quindi tocca il messaggio che appare.",
    qrCloseButtonLabel: "Chiudere",
    failureTitle: "Impossibile preparare l'AR",
    failureSubtitle: "Controlla la connessione e riprova.",
  },
  LT: {
    qrTitle: "Papildyta Realybė",
    qrSubtitle: "Nukreipkite kamerą į QR kodą. Paspauskite ekrane rodomą reklamjuostę.",
    qrCloseButtonLabel: "Uždaryti",
    failureTitle: "Nepavyko paruošti papildytos realybės",
    failureSubtitle: "Patikrinkite ryšį ir bandykite dar kartą.",
  },
  RU: {
    qrTitle: "Augmented Reality",
    qrSubtitle: "Наведите камеру на QR-код, затем нажмите на появившееся сообщение.",
    qrCloseButtonLabel: "Закрыть",
    failureTitle: "Не удалось подготовить AR",
    failureSubtitle: "Проверьте подключение и повторите попытку.",
  },
  PT: {
    qrTitle: "Realidade Aumentada",
    qrSubtitle: "Aponte sua camera para o QR code e clique na mensagem na tela.",
    qrCloseButtonLabel: "Fechar",
    failureTitle: "Não foi possível preparar a RA",
    failureSubtitle: "Verifique sua conexão e tente novamente.",
  },
  JA: {
    qrTitle: "AR (拡張現実)",
    qrSubtitle: "上記QRコードを読み取り、その後画面に表示されるバナーをタップしてください。",
    qrCloseButtonLabel: "閉じる",
    failureTitle: "ARを準備できませんでした",
    failureSubtitle: "接続を確認して、もう一度お試しください。",
  },
};
