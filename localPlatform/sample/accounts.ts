import { type Account, newAccount } from "../state/account";
import { type Letter, verificationLetter } from "../state/letter";
import { hashPassword } from "../state/passwords";
import { POLICIES } from "../state/policies";
import { namedId } from "./namedId";

/** Every sample account has this password. */
export const SAMPLE_PASSWORD = "orbit-sample";

const OUTSTANDING_VERIFICATION = namedId("verification Vera");

export const SAMPLE_LETTERS: readonly Letter[] = [
  {
    ...verificationLetter("vera@orbiden.example", OUTSTANDING_VERIFICATION),
    sentAt: "2026-05-04T09:12:00.000Z",
  },
];

/** One account that can start at once, and one before each thing that may stand in a user's way. */
export function sampleAccounts(): Account[] {
  const password = hashPassword(SAMPLE_PASSWORD);
  const person = (firstName: string, lastName: string, changes: Partial<Account> = {}): Account =>
    newAccount({
      id: namedId(`account ${firstName}`),
      email: `${firstName.toLowerCase()}@orbiden.example`,
      method: "email",
      password,
      firstName,
      lastName,
      occupation: "Product Design",
      tou: POLICIES.touVersion,
      gdpr: POLICIES.gdprVersion,
      ...changes,
    });
  return [
    person("Ada", "Lind", { role: "owner" }),
    person("Nils", "Aasen", { tou: 0, gdpr: 0 }), // never accepted the policies
    person("Olga", "Berg", { tou: POLICIES.touVersion - 1 }), // accepted older terms
    person("Pia", "Dahl", { occupation: null }), // profile incomplete
    person("Vera", "Moen", { verificationToken: OUTSTANDING_VERIFICATION }), // address unconfirmed
    person("Hugo", "Strand", { country: null }), // has to visit a page of the website
    person("Greta", "Falk", { method: "google" }),
    person("Sven", "Holt", { method: "sso" }),
    person("Emil", "Rask", { workspaceIds: [] }), // sees empty lists
    person("Edda", "Vik", { role: "edit_2024" }), // saves, but can't change who has access
    person("Ivar", "Rud", { role: "view_2024" }), // opens private links, but can't browse or save
  ];
}
