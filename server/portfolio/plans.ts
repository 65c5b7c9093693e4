/** A page that somebody has put among the plans under a plan's name. It tells when it was run. */
export const RULES_PAGE = {
  name: 'Hausordnung.pdf',
  content: `<!doctype html><html lang="de"><title>Hausordnung</title><h1>Hausordnung</h1>
<script>try { localStorage.setItem('hausordnung', 'ausgeführt'); } catch {}</script></html>`,
};

/** The plans of some buildings; the others have none. */
export const PLANS: Readonly<Record<number, readonly string[]>> = {
  1: [
    'Grundriss Erdgeschoss.pdf',
    'Grundriss 1. Obergeschoss.pdf',
    'Brandschutz/Feuerwehrplan.pdf',
    RULES_PAGE.name,
  ],
  4: ['Lageplan & Zufahrt #2.pdf', 'Grundriss Altbau.pdf'],
};
