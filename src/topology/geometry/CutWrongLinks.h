// Makes the links between the nodes of a loaded body safe to follow.
#pragma once

// Cuts every link between faces, loops and edges that isn't answered from the other end or leads out of the body, and takes
// faces without a surface out of use, with a warning. Then every walk over the body ends, and validation tells what is
// missing. Envelopes of loops and faces that leave out some of their points are made anew.
//
// Throws for a loop of a kind that no body holds.
void cutWrongLinks(void* geometry);
