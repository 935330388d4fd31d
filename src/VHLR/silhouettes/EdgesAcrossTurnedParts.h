// Where silhouettes of a spline surface meet no edge of its face.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Face;
class SilhouetteViewInfo;

// An edge across each part of the face that is turned to the viewer while all around it is turned away, or the other way round,
// as the far side of a hill. The edges lie on the face but belong to no ring and no geometry: the caller deletes them. Only
// a HermiteSurf is looked at.
void collectEdgesAcrossTurnedParts(Arr<Edge*>& out, Face const* face, SilhouetteViewInfo const& view);
