import { watchWrites, withReason } from './full-disk.worker';
import { operations } from './operations';
import { serve } from './serve';

watchWrites();
serve(operations, withReason);
