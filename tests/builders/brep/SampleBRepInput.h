// Bodies as callers of BRepBuilder describe them.
#pragma once

#include <vector>

#include "builders/brep/BRepBuilder.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/geometry/Geometry.h"

struct BRepInput {
  struct CoEdge {
    int edge;
    bool isReversed;
  };
  struct Face {
    Owner<Surface> surface;
    bool isFlipped;
    std::vector<std::vector<CoEdge>> loops;
  };
  std::vector<Owner<GCurve>> edges;
  std::vector<Face> faces;

  BRepInput() = default;
  explicit BRepInput(Geometry const& geom);  // its active faces, each on a copy of its surface

  void reverseCurve(int edge);  // the body stays the same
  // Adds and finishes all faces.
  void addTo(BRepBuilder& builder) const;
};
