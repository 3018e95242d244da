/** The product's logo, in the current text colour. */
export function OrbidenLogoMark() {
  return (
    <svg width="40" height="40" viewBox="0 0 16 16" fill="currentColor" aria-hidden="true">
      <path d="M13.88 6.18A6.6 6.6 0 1 1 9.82 2.12A3.2 3.2 0 0 0 9.65 3.29A4.3 4.3 0 1 0 12.71 6.35A3.2 3.2 0 0 0 13.88 6.18Z" />
      <circle cx="12.85" cy="3.15" r="2.1" />
    </svg>
  );
}
