// Where the section of a face touches an edge of it without crossing that edge.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// Loops may touch in vertices only. Gives the edges of the new face a vertex where its section comes within the tolerance of
// them. False: the new face is still no valid one, though the old face is, as where the section runs along an edge.
bool settleSectionContacts(Face const* oldFace, Face* newFace, PlaneCutContext const& ctx);
