// Makes the links between the nodes of loaded bodies safe to follow, with a warning when some were wrong.
#pragma once

// Cuts every link between faces, loops and edges that isn't answered from the other end or leads out of the body. Then every
// walk over the body ends, and validation tells what is missing. Envelopes of loops and faces that leave out some of their
// points are made anew; points that are many turns away from the others of their loop are brought back before.
//
// Throws for a loop of a kind that no body holds.
void cutWrongLinks(void* geometry);

// Does that for the rings around a face, which may stand outside of any body, and takes a face without a surface out of use.
void cutWrongLinksOfFace(void* face);
