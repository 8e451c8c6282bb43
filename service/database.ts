import {DatabaseSync, type StatementSync} from 'node:sqlite'

/** Caches prepared statements by their text. */
class Database extends DatabaseSync {
  private readonly statements = new Map<string, StatementSync>()

  override prepare(sql: string) {
    let statement = this.statements.get(sql)
    if (!statement) {
      statement = super.prepare(sql)
      this.statements.set(sql, statement)
    }
    return statement
  }
}

/** Opens the database. `path` is a file or ":memory:". */
export function openDatabase(path: string): DatabaseSync {
  const db = new Database(path, {timeout: 5000})
  // With FULL, a confirmed write is on disk before the reply is sent, even if the process is killed.
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;')
  return db
}

/** Runs `work` in a transaction, which is rolled back on an error. */
export function inTransaction<Result>(db: DatabaseSync, work: () => Result): Result {
  db.exec('BEGIN')
  try {
    const result = work()
    db.exec('COMMIT')
    return result
  } catch (error) {
    // SQLite itself rolls back when the disk is full.
    if (db.isTransaction) db.exec('ROLLBACK')
    throw error
  }
}
