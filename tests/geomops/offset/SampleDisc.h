#pragma once

#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

// The unit disc on z = 0, looking up. Its border is one closed edge.
inline Owner<Geometry> makeDisc() {
  Owner<Geometry> disc(new Geometry(TessEpsCntrl()));
  auto* const face = new Face(nullptr, new Plane(XYZ(0, 0, 1), XYZ(0, 0, 0)), disc.get(), /*normalFlipped=*/false);
  auto* const border = new Edge(disc.get(), nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/true);
  std::vector<UV> circle = makeCircle(48);
  circle.push_back(circle.front());
  Arr<EdgePnt> pnts;
  for (UV const& uv : circle) pnts.extend().set(0, uv);
  border->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false)->append(border, /*updateEnvelopes=*/false);
  face->updateEnvelope(/*updateLoops=*/true);
  return disc;
}
