import {DatabaseSync, type StatementSync} from 'node:sqlite'

/** Keeps prepared statements by their text; thousands of requests a second would prepare them anew. */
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

/** A file, or ":memory:". */
export function openDatabase(path: string): DatabaseSync {
  const db = new Database(path, {timeout: 5000})
  // A confirmed write is on the disk before its reply leaves, whatever happens to the process.
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;')
  return db
}

/** Everything that `work` writes is kept, or nothing is. */
export function inTransaction<Result>(db: DatabaseSync, work: () => Result): Result {
  db.exec('BEGIN')
  try {
    const result = work()
    db.exec('COMMIT')
    return result
  } catch (error) {
    // A full disk has already undone it.
    if (db.isTransaction) db.exec('ROLLBACK')
    throw error
  }
}
