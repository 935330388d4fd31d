// A whole mesh.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "pictor/nodes/GPolyMesh.h"

class FacetFaceVHLR : public FaceVHLR {
 public:
  GPolyMesh* m_mesh;                // not owned
  double m_extent = 0;              // the largest side of its box in the view; known with the tree
  Owner<GQuadTree> m_triangleTree;  // in view coordinates

  FacetFaceVHLR(GInstanceVHLR* instance, int index, GPolyMesh* mesh);
  FacetFaceVHLR(FacetFaceVHLR const& o);  // without a tree
  ~FacetFaceVHLR() override;

  FacetedTopology const& getTopology() const;  // an empty one when the mesh has none

  int getTypeCode() const override { return TYPE_MESH; }
  GNode* getGNode() const override { return m_mesh; }
  void setNodes(GNode*, GNode*) override;  // never: warns, here and below
  Owner<FaceVHLR> clone() const override;
  void addViewPointsToOutline(Outline& out) const override;
  void addProjectedPointsToOutline(Outline& out) const override;
  bool getInteriorPoint(double viewPnt[3]) const override;
  bool intersectViewRay(double const*, bool, double*, double*) const override;
  bool isPointVisible(double const viewPnt[3], bool perspective, bool isOwnFace, bool* touchesOutline) override;
  bool findCrossings(double const p0[3], double const p1[3], int segment, int numPnts, Arr<double>& params) override;
  void buildTriangleTree() override;
  void deleteTriangleTree() override;
  void appendToTree(GQuadTree&, bool) const override;
  void rebuildVisibleRegion(OwnerArr<LineVHLR> const&, bool, OwnerArr<FaceVHLR>&) override;
};
