import { SAMPLE_PASSWORD } from "../../../localPlatform/sample/accounts";

export type Send = (url: string, init?: RequestInit) => Promise<Response>;

/** Signs in to a local platform, and returns a `fetch` that leads the platform's real URLs there with the session. */
export async function connectAs(platformUrl: string, name: string | null, send: Send = fetch): Promise<Send> {
  const body = JSON.stringify({ email: `${name}@orbiden.example`, password: SAMPLE_PASSWORD });
  const login = name
    ? await send(`${platformUrl}/api/auth/native/email/login`, { method: "POST", body })
    : null;
  const cookie = login?.headers.get("set-cookie")?.split(";")[0] ?? "";
  return (url, init) => {
    const { host, pathname, search } = new URL(url);
    const headers = { ...init?.headers, cookie, "x-forwarded-host": host };
    return send(platformUrl + pathname + search, { ...init, headers });
  };
}
