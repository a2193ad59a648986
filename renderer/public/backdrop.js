// Runs before anything is drawn, so that a dark window doesn't open white.
try {
  document.documentElement.style.backgroundColor = localStorage.getItem('tavo.backdrop') ?? '';
} catch {
  // Without storage the page starts white.
}
