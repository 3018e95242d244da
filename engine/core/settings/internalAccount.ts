import { PLATFORM_DOMAIN } from "../../../shared/platformDomain";

/** Whether an account belongs to the platform's own staff, for whom the viewer unlocks its debug menu. */
export function isInternalAccountEmail(email: string | null | undefined): boolean {
  return email?.endsWith(`@${PLATFORM_DOMAIN}`) ?? false;
}
