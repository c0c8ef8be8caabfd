// The end of the program, by exit() or by leaving main(), while its threads are still in calls.
//
// exit() takes away what this library and those beneath it keep for the process; whoever reads a page at that moment would
// crash. So the work is stopped first, new calls of other threads are refused with 194, and the end waits for those that
// are under way.
#pragma once

// Wanted after each start: what is made later goes earlier, the modules that a start loads among it.
void stop_calls_at_exit();
