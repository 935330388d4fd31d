// The loops of the faces that a plane cut makes.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// Replaces the loops of a face by those that the edges form. useSideFlag: edges of open or two-sided faces are joined among
// themselves. *ambiguous: somewhere more than one edge could follow.
Err buildLoopsFromCutEdges(Face* face, Arr<Edge*> const* edges, TessEpsCntrl const& tol, bool useSideFlag,
                           bool rebuildFlag, bool* ambiguous);

// Lets the kept edges of a face follow each other as they did in the old one. Places don't tell that where a loop comes to one of
// them twice, or where its edges end a trace apart.
Err linkAsInOldFace(Face* face, Face const* oldFace, PlaneCutContext const& ctx);

// The tag of the old edge in the cut plane that runs between the same faces and in the same place as the edge given.
Err findTagOfCoincidentOldEdge(PlaneCutContext const* ctx, Edge const* mergedEdge, int* tag);
