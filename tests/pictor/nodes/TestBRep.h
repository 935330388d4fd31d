// Bodies of planar faces, without any surface or geometry code behind.
#pragma once

#include <vector>

#include "pictor/nodes/brep/GFace.h"

// A plane with (u, v) measured along two unit vectors at right angles.
class TestPlaneFace : public GFace {
  A_RUNTIME(TestPlaneFace, GFace)
  XYZ m_origin, m_x = XYZ(1, 0, 0), m_y = XYZ(0, 1, 0);

  UV project(XYZ const& pnt) const;

  void evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal) const override;
  Err evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal,
                                 double (*)[2]) const override;
  Err projectPntToSurf(double const* pnt, double* uv, double* dist) const override;
  SurfaceType surfaceType() const override { return SurfaceType(1); }
  bool isPlanar() const override { return true; }
  bool facet(FacetCntrl const&, Owner<FacetedTopology>& mesh, bool*, FacetingInfo*) const override;  // a fan

  void computeSilhouetteEdges(SilhouetteViewInfo const&, OwnerArr<GPolyLine>*, Arr<GEdge*>*, Arr<double>*,
                              Arr<Arr<double[2]>>*, OwnerArr<GPolyLine>*) const override {}
  Err faceHasStraightSilhouettes(bool*) const override { return ERR_FAILURE; }
  Err getEnvelope(Envelope*) const override { return ERR_FAILURE; }
  Err getEnvelopeCorners(double (*)[2]) const override { return ERR_FAILURE; }
  bool isParamCyclic(int, double*) const override { return false; }
  void getEnvelopeGNodes(OwnerArr<GNode>*, double const*, bool, double const*, double const*, bool, VisibleType,
                         ElementId, bool, bool, Plane const*, bool, bool) const override {}
  Surface const* getSurface() const override { return nullptr; }
  bool isParallelToVec(double const*) const override { return false; }
  bool isBackFacingPlane(double const*, bool, bool) const override { return false; }
  bool isRevolved(int*, double*, double*, double*, double*) const override { return false; }
  Err mayHaveConvexities(bool*) const override { return ERR_FAILURE; }
  Err mayHaveConcavities(bool*) const override { return ERR_FAILURE; }
  Err isIsoparametricCurveLinear(int, double, bool*) const override { return ERR_FAILURE; }
  Err findInteriorExtremaInDirections(Arr<double[3]> const&, Arr<Arr<UV>>*, Arr<Arr<UV>>*) const override {
    return ERR_FAILURE;
  }
  Err projectVec(double const*, double const*, double*, double (*)[3]) const override { return ERR_FAILURE; }
  Err computeFaceNormalCurvature(double const*, double const*, double*) const override { return ERR_FAILURE; }

 private:
  bool lineIntersectsFace(GLine const*, Arr<double[2]>*, double, bool, Arr<GEdge*>*, Arr<double>*, Arr<double>*,
                          bool*) const override {
    return false;
  }
};

// Owns its edges, as the derived body does.
class TestBRep : public GBRep {
  A_RUNTIME(TestBRep, GBRep)
  OwnerArr<GEdge> m_edges;

  void unsetGeometryTag() override {}
  int allEdgeCount() const override { return m_edges.size(); }
  Err findExtremaInDirection(double const*, double*, double const*) const override { return ERR_FAILURE; }
  GBRep* copyAllWithoutGeomGenerator() const override { return nullptr; }

  // A face with these corners, counter-clockwise. An edge that another face already has is shared: it runs the other way.
  TestPlaneFace* addFace(Arr<XYZ> const& corners);
  void addBox(XYZ const& lo, XYZ const& hi);

 private:
  GEdge* findEdge(XYZ const& start, XYZ const& end) const;
  GNode* getEdgeForIdx_DO_NOT_USE(int i) const override { return m_edges[i]; }
};

// Puts an edge at the end of the loop's ring.
void appendEdge(GEdgeLoop* loop, GEdge* edge);

// A closed loop on a face, with one edge through these points and back to the first. The edge is the caller's.
GEdge* makeRing(GEdgeLoop* loop, std::vector<UV> const& uvs);
