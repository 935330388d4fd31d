// A curve that is a node of its own.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GGroup.h"

// Binds a GCurve and the group around it to the line interface. A straight curve drops out when
// the view shows it end-on, while other kinds count as drawn. It lies on a face only if it has
// HAS_OWNER_FACE and that very face is its owner; unlike a polyline, it isn't matched to other
// faces on the same surface.
class GCurveVHLR : public LineVHLR {
 public:
  GCurve* m_curve;   // never null until it is released
  GGroup* m_parent;  // holds the curve; may be null

  GCurveVHLR(GInstanceVHLR* instance, int index, FaceVHLR* ownerFace, GCurve* curve, GGroup* parent);
  GCurveVHLR(GCurveVHLR const& o, GCurve* curve);
  ~GCurveVHLR() override;

  int getTypeCode() const override { return TYPE_CURVE; }
  // Null once the curve has been released, so callers check it first.
  GNode* getGNode() const override { return m_curve; }
  GRep* getParentGRep() const override;
  void setNodes(GNode* node, GNode* parent) override;
  void release() override;
  bool isDrawnInView(bool perspective, bool keepBetweenBackFaces) override;
  bool liesOnFace(FaceVHLR const& face) const override;
  void evaluate(double t, double pnt[3]) const override;
  int getPointCount() const override;
  void fillParameterCache(Arr<double>& cache) const override;
  void getPoint(int i, double pnt[3], Arr<double> const& cache) const override;
  Owner<LineVHLR> clone() const override;
  Err splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) override;
  Owner<GNode> makePieceNode(double t0, double t1) const override;

 protected:
  void getOwnPoints(Arr<double[3]>& pnts) const override;
};
