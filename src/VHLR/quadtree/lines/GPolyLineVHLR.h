// A polyline: a node of its own, or a silhouette that the engine has found.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/nodes/GGroup.h"

// Presents a GPolyLine as a line whose parameters run evenly over its vertices: with 5 vertices,
// 0.5 is vertex 2. Points are read straight from the node, so there is no parameter cache to fill.
// A silhouette, marked OUTLINE, is kept whatever its length or type filter, while other polylines
// drop out when they are too short in the view. It lies on its owner face and also on faces with a
// coincident surface in the same geometry.
class GPolyLineVHLR : public LineVHLR {
 public:
  GPolyLine* m_polyline;  // never null until it is released
  GGroup* m_parent;       // holds the polyline; may be null

  // The context only helps to find out whether the owner face has a visible filling, and isn't
  // kept.
  GPolyLineVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, FaceVHLR* ownerFace,
                GPolyLine* polyline, GGroup* parent);
  GPolyLineVHLR(GPolyLineVHLR const& o, GPolyLine* polyline);
  ~GPolyLineVHLR() override;

  int getTypeCode() const override { return TYPE_POLYLINE; }
  GNode* getGNode() const override { return m_polyline; }
  GRep* getParentGRep() const override;
  void setNodes(GNode* node, GNode* parent) override;
  void release() override;
  bool isDrawnInView(bool perspective, bool keepBetweenBackFaces) override;
  bool isAcceptedByFilter() const override;
  bool liesOnFace(FaceVHLR const& face) const override;
  bool isVisibleAgainstFace(FaceVHLR& face, double const viewPnt[3], bool perspective, bool* askedToShow) override;
  void evaluate(double t, double pnt[3]) const override;
  int getPointCount() const override { return m_polyline->getNumCoords(); }
  int getPolyLinePointCount() const override { return m_polyline->getNumCoords(); }
  void getPoint(int i, double pnt[3], Arr<double> const& cache) const override;
  void getTestPoint(double pnt[3], double t0, double t1) const override;
  Owner<LineVHLR> clone() const override;
  Err splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) override;
  Owner<GNode> makePieceNode(double t0, double t1) const override;

 protected:
  void getOwnPoints(Arr<double[3]>& pnts) const override;
};
