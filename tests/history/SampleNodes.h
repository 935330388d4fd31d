// Bodies without geometry, and the host's part in a generator's life.
#pragma once

#include <vector>

#include "history/HistUpgraders.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// The host's steps, which alone give generators their ids and versions.
class GeomStepList {
 public:
  static void setId(GeomGenerator& generator, int id) { generator.setId({}, id); }
  static void setVersion(GeomGenerator& generator, int version) {
    GeomHistUpgraderAccess::setVersion(generator, version);
  }
  static void swapEdgeHists(GeomGenerator& generator, crs::SlowCompactSet<EdgeHistEntry>& entries) {
    GeomHistUpgraderAccess::swapEdgeHists(generator, entries);
  }
};

struct CountingWatcher : GNodeWatcher {
  void beforeChange(GNode const&) override { ++m_count; }
  int m_count = 0;
};

struct SampleFace : Face {
  explicit SampleFace(int tag = -1) { setTag(tag); }

  void computeSilhouetteEdges(SilhouetteViewInfo const&, OwnerArr<GPolyLine>*, Arr<GEdge*>*, Arr<double>*,
                              Arr<Arr<double[2]>>*, OwnerArr<GPolyLine>*) const override {}
  Err faceHasStraightSilhouettes(bool*) const override { return ERR_FAILURE; }
  void evaluate(double const*, double*, double (*)[3], double (*)[2][3], double*) const override {}
  Err evaluateAtCenterOfEnvelope(double*, double (*)[3], double (*)[2][3], double*, double (*)[2]) const override {
    return ERR_FAILURE;
  }
  bool facet(FacetCntrl const&, Owner<FacetedTopology>&, bool*, FacetingInfo*) const override { return false; }
  Err getEnvelope(Envelope*) const override { return ERR_FAILURE; }
  Err getEnvelopeCorners(double (*)[2]) const override { return ERR_FAILURE; }
  bool isParamCyclic(int, double*) const override { return false; }
  Err projectPntToSurf(double const*, double*, double*) const override { return ERR_FAILURE; }
  void getEnvelopeGNodes(OwnerArr<GNode>*, double const*, bool, double const*, double const*, bool, VisibleType,
                         ElementId, bool, bool, Plane const*, bool, bool) const override {}
  Surface const* getSurface() const override { return nullptr; }
  SurfaceType surfaceType() const override { return SurfaceType(0); }
  bool isPlanar() const override { return false; }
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
  bool lineIntersectsFace(GLine const*, Arr<double[2]>*, double, bool, Arr<GEdge*>*, Arr<double>*, Arr<double>*,
                          bool*) const override {
    return false;
  }
};

struct SampleBody : Geometry {
  OwnerArr<Edge> m_edges;

  // A face with one loop of such edges.
  GFace* addFace(int tag, std::vector<int> const& edgeTags) {
    auto* const face = new SampleFace(tag);
    m_faces.append(face);
    auto* const loop = face->m_pFirstLoop = new GEdgeLoop(face);
    GEdgeBase* last = loop;
    for (int edgeTag : edgeTags) {
      auto* const edge = new Edge;
      m_edges.append(edge);
      edge->setTag(edgeTag);
      edge->setFace(0, face);
      edge->setPrev(last, face);
      last->setNext(edge, face);
      last = edge;
    }
    last->setNext(loop, face);
    loop->setPrev(last, face);
    return face;
  }

  void unsetGeometryTag() override {}
  int allEdgeCount() const override { return m_edges.size(); }
  Err findExtremaInDirection(double const*, double*, double const*) const override { return ERR_FAILURE; }
  GBRep* copyAllWithoutGeomGenerator() const override { return nullptr; }
  GNode* getEdgeForIdx_DO_NOT_USE(int i) const override { return m_edges[i]; }
};
