/*
 * Runs the start-up steps in order, the screens last.
 */
import { openScreens } from '#app/start/openScreens';
import { connectToHost } from '#device/connection';
import { answerPrintDialogs } from '#services/printing';

connectToHost();
answerPrintDialogs();
await openScreens();
