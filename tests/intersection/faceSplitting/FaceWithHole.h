// Faces to split, on every kind of surface.
#pragma once

#include <algorithm>
#include <vector>

#include "faceops/construction/EnvelopeFace.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/Orientation.h"
#include "topology/SampleSolids.h"

// A face over the regular part of a surface, with a hole in the middle.
inline Face* makeFaceWithHole(SurfaceKind const& kind, Geometry& geom, bool isFlipped) {
  Owner<Surface> surface = kind.make();
  Envelope const box(kind.lo, kind.hi);
  surface->setEnvelope(box);
  Face* const face = makeFaceForEnvelope(surface, &geom, &box);
  if (!face) return nullptr;
  if (isFlipped != face->isNormalFlipped()) Geometry::flipFaceAndEdgeLoops(face);
  UV const lo(kind.lo), size = UV(kind.hi) - lo;
  std::vector<UV> corners = makeHole(lo + size * 0.4, lo + size * 0.6);
  if (isFaceAgainstParameters(face)) std::reverse(corners.begin(), corners.end());
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (size_t i = 0; i < corners.size(); ++i) {
    auto* const edge = new Edge(&geom, /*hist=*/nullptr, face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
    Arr<EdgePnt> pnts;
    for (int k = 0; k <= 8; ++k) {
      UV const uv = corners[i] + (corners[(i + 1) % 4] - corners[i]) * (k / 8.0);
      pnts.append(EdgePnt(uv, nullptr));
    }
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  face->updateEnvelope(/*updateLoops=*/true);
  return face;
}
