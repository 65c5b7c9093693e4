import { type Methods, Refusal } from '../native';

interface Entry {
  readonly key: string;
  readonly value: string;
}

/** Kept in `entries`, where tests find them. */
export function preferences(entries: Map<string, string>): Methods {
  return {
    keys: () => ({ keys: [...entries.keys()] }),
    get: ({ key }: Entry) => ({ value: entries.get(key) ?? null }),
    set: ({ key, value }: Entry) => void entries.set(key, value),
    remove: ({ key }: Entry) => void entries.delete(key),
  };
}

/** The keychain or keystore. */
export function secureStorage(): Methods {
  const entries = new Map<string, string>();
  return {
    internalGetItem: ({ prefixedKey }: Secret) => ({ data: entries.get(prefixedKey) ?? null }),
    internalSetItem: ({ prefixedKey, data }: Secret) => {
      if (typeof data !== 'string') throw new Refusal('Invalid format', 'invalidData');
      entries.set(prefixedKey, data);
    },
    internalRemoveItem: ({ prefixedKey }: Secret) => ({ success: entries.delete(prefixedKey) }),
  };
}

interface Secret {
  readonly prefixedKey: string;
  readonly data?: unknown;
}
