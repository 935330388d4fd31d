// A face of a body.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"

class Face;
class Geometry;

class FaceFaceVHLR : public FaceVHLR {
 public:
  Face* m_face;                    // not owned, never null until it is discarded
  FaceVHLR* m_baseFace = nullptr;  // not owned
  Geometry* m_geom;                // holds the face
  int m_extraIndex = -1;
  Owner<GQuadTree> m_loopTree;  // the boxes of the loops in (u, v), or null: all are asked about each point

  FaceFaceVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, Face* face, Geometry* geom);
  FaceFaceVHLR(FaceFaceVHLR const& o);
  ~FaceFaceVHLR() override;

  int getTypeCode() const override { return TYPE_FACE; }
  GNode* getGNode() const override;
  void setNodes(GNode* face, GNode* geom) override;
  Owner<FaceVHLR> clone() const override;
  void discard() override;
  bool isHidden() const override;

  bool isPlanar() const override;
  bool isEdgeOfFace(Edge const* edge) const override;
  int countOuterLoops() const override;
  FaceVHLR* getBaseFace() const override { return m_baseFace; }
  void setBaseFace(FaceVHLR* face) override { m_baseFace = face; }
  int getIndex() const override { return m_extraIndex; }
  void setIndex(int index) override { m_extraIndex = index; }

  void addViewPointsToOutline(Outline& out) const override;
  void addProjectedPointsToOutline(Outline& out) const override;
  bool isBackFacing(bool perspective, bool planarOnly, bool ignoreNodeFlags) const override;
  bool getInteriorPoint(double viewPnt[3]) const override;
  void buildLoopTree() override;
  void deleteLoopTree() override;
  bool intersectViewRay(double const viewPnt[3], bool perspective, double hit[3], double* dist) const override;

  bool isPointVisible(double const viewPnt[3], bool perspective, bool isOwnFace, bool* touchesOutline) override;
  bool findCrossings(double const p0[3], double const p1[3], int segment, int numPnts, Arr<double>& params) override;

  bool applySilhouettes(OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& newFaces, bool perspective,
                        LinesOfEdges* linesOfEdges = nullptr) override;
  // Appends the faces into which the silhouettes cut this one, in its work geometry. On a failure: none.
  void applySilhouettes(Arr<LineVHLR*> const& silhouettes, bool perspective, OwnerArr<FaceVHLR>& newFaces) const;

  void appendToTree(GQuadTree& tree, bool perspective) const override;
  void rebuildVisibleRegion(OwnerArr<LineVHLR> const& cutLines, bool perspective,
                            OwnerArr<FaceVHLR>& newFaces) override;
  bool buildFillBoundary(bool perspective, double scale, OwnerArr<LineVHLR>& lines) override;
  void rebuildFilling(double scale, OwnerArr<LineVHLR>& hatchLines) override;
  void clearHatching() override;
  void takeFillingFrom(FaceVHLR const& source) override;
};
