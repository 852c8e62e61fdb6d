// For a thread that would otherwise wait while another fills nodes: it takes over the waits for new memory, which the
// system has to clear first.
#pragma once

// Readies what will be needed next. False when there is nothing to do.
bool prepareNodeMemory();
// No more nodes are coming. Gives back what has not been used.
void dropPreparedNodeMemory();
