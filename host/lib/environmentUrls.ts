import * as urls from "../../shared/auth/urls";

/** The platform's URLs in the environment that `QELT_TARGET_ENV` names. */
export const getPlatformOrigin = (): string => urls.platformOrigin(process.env.QELT_TARGET_ENV);

export const getGraphQLEndpoint = (): string => urls.graphqlEndpoint(getPlatformOrigin());
export const getLogoutUrl = (): string => urls.logoutUrl(getPlatformOrigin());
export const getExchangeCodeUrl = (): string => urls.exchangeCodeUrl(getPlatformOrigin());
export const getGateProbeUrl = (): string => urls.gateProbeUrl(getPlatformOrigin());
export const getResendVerificationUrl = (): string => urls.resendVerificationUrl(getPlatformOrigin());
export const getDeleteAccountUrl = (uuid: string): string => urls.deleteAccountUrl(getPlatformOrigin(), uuid);

export const getNativeAuthUrl = (provider: urls.NativeAuthProvider, authType: urls.NativeAuthType): string =>
  urls.nativeAuthUrl(getPlatformOrigin(), provider, authType);

/** The hosted sign-in page, which redirects back to the app by a deep link. */
export const getLoginUrl = (target?: urls.LoginTarget): string =>
  urls.loginUrl({ origin: getPlatformOrigin(), next: urls.AUTH_CALLBACK_URL, target });

/** The parent domain of all platform cookies. */
export const getPlatformCookieDomain = (): string =>
  new URL(getPlatformOrigin()).hostname.replace(/^www\./, "");
