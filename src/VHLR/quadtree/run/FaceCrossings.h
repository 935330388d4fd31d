// Lines where other bodies run through a face.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/run/HolderVHLR.h"

// Nobody draws them, but they bound what is seen of the face. The holders' faces must outlive it.
class FaceCrossings {
 public:
  FaceCrossings(Arr<HolderVHLR*> const& holders, bool perspective);
  // The curves must outlive the lines.
  void find(FaceFaceVHLR const& face, OwnerArr<GCurve>& curves, OwnerArr<LineVHLR>& lines) const;

 private:
  bool m_perspective;
  Arr<FaceFaceVHLR const*> m_faces;
  Owner<GQuadTree> m_tree;  // their boxes; each object is a place in the array
};
