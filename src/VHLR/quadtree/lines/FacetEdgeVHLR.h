// An edge of a mesh.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"
#include "VHLR/shared/PolyMeshEdgeMap.h"
#include "pictor/nodes/GPolyMesh.h"

// What the edges of a mesh share: which facets each of them has.
class SharedMeshVHLR : public Counted {
 public:
  GPolyMesh* const m_mesh;  // not owned
  PolyMeshEdgeMap m_edgeMap;

  explicit SharedMeshVHLR(GPolyMesh* mesh);
  ~SharedMeshVHLR() override;
};

class FacetEdgeVHLR : public LineVHLR {
 public:
  int m_vertices[2];  // the smaller index first
  GPolyMesh* m_mesh;  // not owned
  // Let go when the edge has been classified, and made again when it is split.
  RefPtr<SharedMeshVHLR> m_sharedMesh;

  FacetEdgeVHLR(GInstanceVHLR* instance, int index, FaceVHLR* ownerFace, int vertex0, int vertex1,
                SharedMeshVHLR* sharedMesh);
  FacetEdgeVHLR(FacetEdgeVHLR const& o, int vertex0, int vertex1);
  ~FacetEdgeVHLR() override;

  FacetedTopology const& getTopology() const;  // an empty one when the mesh has none

  int getTypeCode() const override { return TYPE_FACET_EDGE; }
  GNode* getGNode() const override { return m_mesh; }
  int getNodeTag() const override { return -1; }
  bool isVisible() const override;
  void setVisible(bool visible) override;
  bool isDrawnInView(bool perspective, bool keepBetweenBackFaces) override;
  bool liesOnFace(FaceVHLR const&) const override { return false; }
  void evaluate(double t, double pnt[3]) const override;
  int getPointCount() const override { return 2; }
  void getPoint(int i, double pnt[3], Arr<double> const& cache) const override;
  void getViewPoints(Arr<double[3]>& pnts, bool perspective) const override;
  Owner<LineVHLR> clone() const override;
  Err splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) override;
  Owner<GNode> makePieceNode(double t0, double t1) const override;

 protected:
  void getOwnPoints(Arr<double[3]>& pnts) const override;
};
