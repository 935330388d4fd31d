// Finds the bodies of a representation.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"

class GRep;
class Geometry;

class GeometryExtractor {
 public:
  // walkTree: all bodies in the tree; else only the representation's own one.
  explicit GeometryExtractor(bool walkTree = true) : m_walkTree(walkTree) {}
  bool constructedOk() const { return m_constructedOk; }

  // Fails when a body that isn't empty stands under a transform.
  Err extractAllGeometries(GRep const& grep, Arr<Geometry const*>* geoms) const;
  Err extractAllGeometries(GRep& grep, Arr<Geometry*>* geoms) const;

 private:
  bool m_walkTree;
  bool m_constructedOk = true;
};
