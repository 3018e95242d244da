/*
 * Lists the social sign-in providers and derives a short name from each label.
 */
import { AppleIcon, GitHubIcon, GoogleIcon, SlackIcon } from "./ProviderIcons";

export const socialProviders = [
  { id: "google", label: "Continue with Google", Icon: GoogleIcon },
  { id: "apple", label: "Continue with Apple", Icon: AppleIcon },
  { id: "github", label: "Continue with GitHub", Icon: GitHubIcon },
  { id: "slack", label: "Continue with Slack", Icon: SlackIcon },
];

/**
 * Cuts the fixed start off the label, so "Continue with Google" gives "Google"; an unknown id
 * comes back unchanged.
 */
export function providerName(id: string): string {
  const provider = socialProviders.find((candidate) => candidate.id === id);
  return provider ? provider.label.replace("Continue with ", "") : id;
}
