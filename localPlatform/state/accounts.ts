/*
 * Keeps the accounts in memory and writes the whole list to `accounts.json` after every change.
 * The lookups hand out the stored objects themselves, not copies, and `update` and `remove` rely
 * on getting those same objects back.
 */
import { join } from "node:path";
import { sampleAccounts } from "../sample/accounts";
import type { Account } from "./account";
import { JsonFile } from "./jsonFile";
import { isPassword } from "./passwords";

export class Accounts {
  private readonly file: JsonFile<Account[]>;

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "accounts.json"), sampleAccounts);
  }

  byId(id: string | undefined): Account | null {
    return this.file.value.find((account) => account.id === id) ?? null;
  }

  byEmail(email: string): Account | null {
    const wanted = email.trim().toLowerCase();
    return this.file.value.find((account) => account.email.toLowerCase() === wanted) ?? null;
  }

  byVerificationToken(token: string): Account | null {
    return this.file.value.find((account) => account.verificationToken === token) ?? null;
  }

  isPasswordOf(account: Account, password: string): boolean {
    return isPassword(password, account.password);
  }

  add(account: Account): void {
    this.file.value.push(account);
    this.file.save();
  }

  /**
   * Changes the object in place, so whoever holds it sees the new values too. A copy would be
   * changed without reaching the file.
   */
  update(account: Account, changes: Partial<Account>): void {
    Object.assign(account, changes);
    this.file.save();
  }

  remove(account: Account): void {
    // Compares by identity, not by id.
    this.file.value = this.file.value.filter((other) => other !== account);
    this.file.save();
  }

  reset(): void {
    this.file.reset();
  }
}
