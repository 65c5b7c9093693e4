import type { CallRequest } from './call.ts';

interface Entry {
  readonly user_id: number;
  readonly name: string;
  readonly text: string;
  readonly time: string;
}

const ONLY_EMOJI = /^\p{Emoji_Presentation}+$/u;

export const history = {
  /**
   * Adds the message, if there is one, and answers the whole history. It belongs to whom the login
   * token names, whatever `user_id` says. Records that aren't here have no history, not an empty one.
   */
  loadVerlauf({ store, account, params, note }: CallRequest) {
    const id = Number(params.get('target_id'));
    const isTicket = params.get('typ') === 'ticket';
    if (!isTicket || !store.first('SELECT id FROM vrk_ticket WHERE id = ?', id)) return {};

    const message = params.get('message') ?? '';
    if (message.trim())
      store.run(
        "INSERT INTO server_history (ticket_id, user_id, text, time) VALUES (?, ?, ?, datetime('now', 'localtime'))",
        id,
        account.id,
        message,
      );
    const entries = store.all<Entry>(
      `SELECT user_id, concat_ws(', ', U.name, U.vorname) AS name, text, time
        FROM server_history H LEFT JOIN vrk_user U ON U.id = user_id WHERE ticket_id = ? ORDER BY H.id`,
      id,
    );
    note(`ticket ${id}, ${entries.length} entries`);
    return {
      verlauf: entries.map(({ user_id, name, text, time }) => {
        const own = user_id === account.id;
        return {
          user_id: String(user_id),
          username: name,
          beschreibung: text,
          datum: time,
          source: 'intern',
          class: `${own ? 'from-me' : 'from-them'}${ONLY_EMOJI.test(text) ? ' emoji' : ''}`,
          color: own ? '#0b93f6' : '#e5e5ea',
          color2: own ? '#ffffff' : '#5f6368',
          wer: `${name}, ${time.slice(8, 10)}.${time.slice(5, 7)}.${time.slice(0, 4)} ${time.slice(11, 16)}`,
        };
      }),
    };
  },
};
