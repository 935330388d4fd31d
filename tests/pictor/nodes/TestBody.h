// Planar faces and bodies of them, without any surface or geometry code behind.
#pragma once

#include <algorithm>
#include <initializer_list>

#include "pictor/nodes/GFace.h"

// The plane z = m_height with (u, v) = (x, y).
class TestPlaneFace : public GFace {
  A_RUNTIME(TestPlaneFace, GFace)
  double m_height = 0;

  // Explicit, so that a bare number doesn't silently become a face. Without an argument the face
  // is the x-y plane.
  explicit TestPlaneFace(double height = 0) : m_height(height) {}

  // A null output is skipped, so callers ask only for what they need. Position needs no more than
  // copying uv, and the derivatives and the normal are the same everywhere on the plane.
  void evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal) const override {
    if (pnt) pnt[0] = uv[0], pnt[1] = uv[1], pnt[2] = m_height;
    // The row i / 3 is the parameter and the column i % 3 the coordinate. For i = 4 both are 1, so
    // d1[1][1] = 1: the rows become (1, 0, 0) and (0, 1, 0).
    if (d1)
      for (int i = 0; i < 6; ++i) d1[i / 3][i % 3] = i / 3 == i % 3;
    // The 2 * 2 * 3 = 12 doubles lie in one block, so a flat fill reaches them.
    if (d2) std::fill_n(&d2[0][0][0], 12, 0.0);
    if (normal) normal[0] = normal[1] = 0, normal[2] = 1;
  }
  // The face has no envelope to take a centre from, so the origin stands in for it. The unnamed
  // last output is left unwritten.
  Err evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal,
                                 double (*)[2]) const override {
    double const origin[2] = {0, 0};
    evaluate(origin, pnt, d1, d2, normal);
    return ERR_SUCCESS;
  }
  // The foot on a horizontal plane keeps x and y. The distance is signed: a point at z = 1 under a
  // face at height 3 gets -2. Here uv must not be null, while dist may be.
  Err projectPntToSurf(double const* pnt, double* uv, double* dist) const override {
    std::copy_n(pnt, 2, uv);
    if (dist) *dist = pnt[2] - m_height;
    return ERR_SUCCESS;
  }
  SurfaceType surfaceType() const override { return SurfaceType(1); }
  bool isPlanar() const override { return true; }

  // From here on the overrides are stubs that let the class be instantiated. They leave their
  // outputs untouched and answer with failure, false, null or nothing, so a test must not read
  // those outputs.
  void computeSilhouetteEdges(SilhouetteViewInfo const&, OwnerArr<GPolyLine>*, Arr<GEdge*>*, Arr<double>*,
                              Arr<Arr<double[2]>>*, OwnerArr<GPolyLine>*) const override {}
  Err faceHasStraightSilhouettes(bool*) const override { return ERR_FAILURE; }
  bool facet(FacetCntrl const&, Owner<FacetedTopology>&, bool*, FacetingInfo*) const override { return false; }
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
