// The first thing that runs. The first screen waits for the stored accounts, and they for the database engine.
import { getSqliteWorker } from '@core/platform/classes/sqlite-worker';

getSqliteWorker();
