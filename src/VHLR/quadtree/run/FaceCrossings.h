// Lines where other bodies run through a face.
#pragma once

#include <vector>

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/run/HolderVHLR.h"

// Nobody draws them, but they bound what is seen of the face. The holders' faces and lines must outlive it.
class FaceCrossings {
 public:
  FaceCrossings(Arr<HolderVHLR*> const& holders, bool perspective);
  // The curves must outlive the lines.
  void find(FaceFaceVHLR const& face, bool isCrossed, OwnerArr<GCurve>& curves, OwnerArr<LineVHLR>& lines) const;

 private:
  struct Place {
    FaceFaceVHLR const* m_face;
    Arr<XYZ> m_corners;  // of a rectangle or box around the face, in view coordinates; none: it isn't known
    bool m_isPlanar;
    XYZ m_normal;  // of a planar face

    explicit Place(FaceFaceVHLR const& face);
    bool mayMeet(Place const& other, bool isCrossed) const;
  };

  void splitAtSilhouettes(FaceFaceVHLR const& face, FaceFaceVHLR const& other, Trf const& toCurves,
                          OwnerArr<GCurve>& curves) const;

  bool m_perspective;
  std::vector<Place> m_places;
  Owner<GQuadTree> m_tree;  // their boxes; each object is a place
  Owner<GQuadTree> m_silhouettes;
};
