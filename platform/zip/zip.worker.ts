/*
 * Answers calls from other threads by running the package operations here.
 */
import { answerCalls } from '../files/worker-calls';
import { operations } from './operations';

answerCalls(operations);
