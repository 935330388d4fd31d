// Where the section of a face touches an edge of it without crossing that edge.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// Loops may touch in vertices only. Gives the edges of a new face that isn't valid a vertex where its section comes within the
// tolerance of them. Valid faces keep their edges as they are, since hosts know these by their tags; and where the section runs
// along an edge for some way, a vertex would leave pieces that lie on each other.
//
// False: the new face is still no valid one, though the old face is.
bool settleSectionContacts(Face const* oldFace, Face* newFace, PlaneCutContext const& ctx);
