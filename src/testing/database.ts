import type { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { openMemory } from '../app/platform/sqlite/memory';
import { DATABASE, DbService } from '../app/services/db/db.service';
import { createStatement, TABLE_NAMES } from '../app/services/db/schema';

/** Gives the injector a fresh database in memory, with all tables made. */
export function provideDatabase(): Provider {
  return {
    provide: DATABASE,
    useValue: async () => {
      const connection = await openMemory();
      await connection.begin();
      await connection.run(TABLE_NAMES.map((name) => ({ sql: createStatement(name), rows: [[]] })));
      await connection.commit();
      return { connection, lasting: true };
    },
  };
}

/** The service on a fresh database: `db = testDatabase()` in a `beforeEach`. */
export function testDatabase(): DbService {
  TestBed.configureTestingModule({ providers: [provideDatabase()] });
  return TestBed.inject(DbService);
}
