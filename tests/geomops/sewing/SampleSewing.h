// Bodies whose top is sewn to other faces.
#pragma once

#include <vector>

#include "geomops/planeCut/SampleHalf.h"
#include "topology/SampleSolids.h"

// Planar target faces that look up, given by their corners, counter-clockwise from above.
Owner<Geometry> makeTargets(std::vector<XYZ> const& corners, std::vector<std::vector<int>> const& faces);
// At z = 3 over a square around the box below.
Owner<Geometry> makeHighSquare(UV const& low = {-1, -1}, UV const& high = {3, 3});
// Up to the ridge x = 1, z = 3, and down again.
Owner<Geometry> makeRoof();
// Half a cylinder of radius 2 about the line x = 1, z = 1.
Owner<Geometry> makeVault();

Arr<Face const*> getAllFaces(Geometry const& geom);

// With a generator, as sewing needs one: the box [0,2] x [0,2] x [0,1] unless another body is given.
struct BodyToSew : TaggedBody {
  explicit BodyToSew(int topIdx = 1, Owner<Geometry> const& body = makeBox({2, 2, 1}))
      : TaggedBody(*body), m_top({getFace(*m_geom, topIdx)}) {}

  int getNumActiveEdges() const;

  crs::Set<Face*> m_top;
};
