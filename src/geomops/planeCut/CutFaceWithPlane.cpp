#include "geomops/planeCut/CutFaceWithPlane.h"

#include <atomic>
#include <optional>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CrossSectionEdges.h"
#include "geomops/planeCut/CutEdgeWithPlane.h"
#include "geomops/planeCut/CutFaceLoops.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/planeCut/EdgesOnCutPlane.h"
#include "geomops/planeCut/FaceCorner.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeomXSec";

namespace {

class FaceCutter {
 public:
  FaceCutter(Face const* oldFace, PlaneCutContext& ctx, CutWithPlaneOptions const& options)
      : m_oldFace(oldFace),
        m_ctx(ctx),
        m_options(options),
        m_handlesEdgesInPlane(edgesInCutPlaneAreHandled(options)),
        m_isTraced(isSectionTraced(oldFace, ctx.m_normal)),
        m_defaultTol(TessEpsCntrl().getVertexEps()) {}

  Err cut(Arr<Edge*>* cutEdges, bool* faceCut) {
    Err err = makeNewFace(faceCut);
    if (!err && m_newFace) err = cutRegions(faceCut);
    if (err) {
      drop(faceCut);
    } else if (m_newFace && (!m_newFace->isFlagSet(GF_TWO_SIDED) || m_options.getCutPlaneEdgesForTwoSidedFace())) {
      cutEdges->appendAll(m_sectionEdges);
    }
    return err;
  }

 private:
  Err makeNewFace(bool* faceCut) {
    for (EdgeLoop const* loop = m_oldFace->getFirstLoop(); loop; loop = loop->nextLoop()) cutLoop(loop);

    auto& [innerUVs, innerDirs] = getThreadLocalDataForCutFaceWithPlane();
    findInnerVertices(*m_ctx.m_plane, /*hasOnlyPlace=*/false, innerUVs, innerDirs);
    m_newFace = innerUVs.empty() && m_sectionPnts.empty() ? findNewFace(&m_ctx, m_oldFace)
                                                          : getOrMakeNewFace(&m_ctx, m_oldFace);
    if (Err const err = handleEdgesInPlane()) return err;
    if (!m_newFace) return ERR_SUCCESS;
    m_newFace->setGStyleId(m_oldFace->getGStyleId());

    if (std::optional<XYZ> const place = findOnlyPlace()) {
      // The plane may pass by a pole within the tolerance, on the side where its section runs round the axis.
      if (innerUVs.empty())
        findInnerVertices(Plane(m_ctx.m_normal, *place), /*hasOnlyPlace=*/true, innerUVs, innerDirs);
      addInnerVerticesToSection(innerUVs, innerDirs);
    }
    if (Err const err = makeCrossSectionEdgesForFace(m_newFace, &m_cutPoints, &m_ctx, &m_sectionPnts, &m_sectionEdges,
                                                     &innerUVs, &innerDirs, &m_options)) {
      return err;
    }
    removeDegenerateSections();
    *faceCut = !m_sectionEdges.empty();
    return m_options.getCreateOnlyCutFace() ? ERR_SUCCESS : buildLoops(faceCut);
  }

  // --- Edges

  void cutLoop(EdgeLoop const* loop) {
    // The section may have to know the edges on both sides of a vertex.
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) cutEdge(it.data());
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) examineStart(it.data());
  }

  void cutEdge(Edge const* edge) {
    bool added = false;
    EdgeRec* const rec = findOrAddEdgeRec(&m_ctx, edge, &added);
    if (added) cutEdgeWithPlane(edge, rec, &m_ctx, m_options.getUseVertexTol() || m_handlesEdgesInPlane);
    addCutPoints(*rec, edge->getSide(m_oldFace));
    rec->collectNewEdges(&m_newEdges);
  }

  void addCutPoints(EdgeRec const& rec, int side) {
    Arr<CutPoint> points = rec.m_cutPoints;
    for (int i = rec.m_touchedPlaces.size() - 1; i >= 0; --i) {
      TouchedPlace const& place = rec.m_touchedPlaces[i];
      if (place.isPassed[side] && !place.dividesEdge()) divideSection(place.pnt[side]);
      if (place.isPassed[side] || !place.dividesEdge()) continue;
      points.remove(place.cutPoint + 1);
      points.remove(place.cutPoint);
    }
    m_cutPoints.appendAll(points);
  }

  // One piece of it ends at the place and the next one starts.
  void divideSection(UV const& uvOnEdge) {
    XYZ pnt, normal, dir;
    UV uv = uvOnEdge, uvOnPlane, uvDir;
    m_oldFace->evaluate(uv, pnt, nullptr, nullptr, normal);
    Surface const *const surface = m_oldFace->getSurface(), *const cutSurface = m_ctx.m_cutFace->getSurface();
    if (vecCrossUnit(m_ctx.m_normal, normal, dir) || cutSurface->projectPntToSurf(pnt, uvOnPlane)) return;
    UV const place = m_oldFace->isPlanar() ? uvOnPlane : uv;
    if ((m_oldFace->isPlanar() ? cutSurface : surface)->projectVec(place, dir, uvDir)) return;
    for (int const segEnd : {0, 1}) m_sectionPnts.append({place, uvDir, segEnd});
  }

  void examineStart(Edge const* edge) {
    FaceCorner const corner(m_oldFace, edge, m_ctx);
    if (!corner.isSingular()) {
      if (m_isTraced) corner.removeCutPointsIfTouched(&m_cutPoints);
    } else if (corner.isOnPlane() && !(m_handlesEdgesInPlane && corner.isBetweenEdgesInPlane())) {
      corner.appendCutPoints(&m_sectionPnts);
    }
  }

  Err handleEdgesInPlane() {
    if (!m_handlesEdgesInPlane || DebugModes::KVE_DISABLECUTWITHPLANEFIX2.isSet()) return ERR_SUCCESS;
    return handleEdgesOnCutPlane(m_ctx.m_plane.get(), m_oldFace, &m_ctx, &m_newEdges, &m_cutPoints, &m_newFace);
  }

  // --- Sections that don't come to the boundary

  void findInnerVertices(Plane const& plane, bool hasOnlyPlace, Arr<double[2]>& uvs, Arr<double[2]>& dirs) const {
    uvs.clear();
    dirs.clear();
    // A closed section needs two vertices. One of them may lie on the boundary, when it comes there nowhere else. The other one
    // tells that the section runs in this face: it is inside, or the only place.
    bool const mayTouchBoundary = hasOnlyPlace || (m_cutPoints.empty() && m_sectionPnts.empty());
    bool isUsable = m_oldFace->getSurface()->addInnerVerticesForCutting(&plane, uvs, dirs) && uvs.size() == dirs.size();
    bool runsInFace = hasOnlyPlace;
    for (int i = uvs.size() - 1; isUsable && i >= 0; --i) {
      if (isFaceAgainstParameters(m_oldFace)) {
        dirs[i][0] *= -1;
        dirs[i][1] *= -1;
      }
      PntWithinState state = PNT_OUTSIDE;
      isUsable = m_oldFace->isPntWithinFace(uvs[i], m_defaultTol, &state) == ERR_SUCCESS;
      runsInFace = runsInFace || state == PNT_INSIDE;
      if (state == PNT_INSIDE || (state == PNT_ON_BOUNDARY && mayTouchBoundary)) continue;
      uvs.remove(i);
      dirs.remove(i);
    }
    if (isUsable && runsInFace) return;
    uvs.clear();
    dirs.clear();
  }

  // The only place where the section comes to the boundary, at a pole or on an edge that it touches: it would start and end
  // there.
  std::optional<XYZ> findOnlyPlace() const {
    Arr<XYZ> places;
    for (CutPoint const& point : m_cutPoints) {
      if (point.isOfEdgeInCutPlane()) return std::nullopt;
      UV uv;
      point.getUVOnFace(m_oldFace, uv);
      if (!m_oldFace->getSurface()->isSingularPoint(uv)) m_oldFace->evaluate(uv, places.extend());
    }
    Surface const* const surface = (m_oldFace->isPlanar() ? m_ctx.m_cutFace : m_oldFace)->getSurface();
    for (UVCutPoint const& point : m_sectionPnts) surface->evaluate(point.m_uv, places.extend());
    if (places.size() != 2 || vecDist(places[0], places[1]) > DOUBLE_EPS) return std::nullopt;
    return places[0];
  }

  // A section edge can't end where it starts.
  void addInnerVerticesToSection(Arr<double[2]>& uvs, Arr<double[2]>& dirs) {
    for (int i = 0; i < uvs.size(); ++i)
      for (int const segEnd : {0, 1}) m_sectionPnts.append({UV(uvs[i]), UV(dirs[i]), segEnd});
    uvs.clear();
    dirs.clear();
  }

  // --- The new face

  void removeDegenerateSections() {
    TessEpsCntrl const& tols = m_ctx.m_newGeom->getTessEpsCntrl();
    for (int i = m_sectionEdges.size() - 1; i >= 0; --i) {
      // Between two places of the loop, which may all but touch itself there.
      double const length = m_sectionEdges[i]->approxLength();
      if (length > DOUBLE_EPS && length < tols.getShortCurveTol()) m_ctx.m_doubtfulFaces.insert(m_oldFace);
      if (!edgeIsDegenerate(m_sectionEdges[i], tols)) continue;
      m_ctx.m_newGeom->removeEdge(m_sectionEdges[i]);
      m_sectionEdges.remove(i);
    }
  }

  Err buildLoops(bool* faceCut) {
    m_newEdges.appendAll(m_sectionEdges);
    bool isAmbiguous = false;
    if (Err const err =
            buildLoopsFromCutEdges(m_newFace, &m_newEdges, m_ctx.m_newGeom->getTessEpsCntrl(), /*useSideFlag=*/false,
                                   /*rebuildFlag=*/m_ctx.m_keepsNeedles && !m_ctx.m_parentFace, &isAmbiguous)) {
      return err;
    }
    for (EdgeLoop const* loop = m_newFace->getFirstLoop(); loop; loop = loop->nextLoop()) isAmbiguous |= loop->isOpen();
    if (isAmbiguous) {
      m_ctx.m_isAmbiguous = true;
      m_ctx.m_doubtfulFaces.insert(m_oldFace);
    }
    // The face only touches the kept side.
    if (!m_newFace->getFirstLoop() && m_oldFace->getFirstLoop()) {
      drop(faceCut);
      return ERR_SUCCESS;
    }
    // What was one loop, with places that all but touch each other, may have become two that do.
    bool const hasOtherLoops = m_newFace->numLoops() != m_oldFace->numLoops();
    if (m_sectionEdges.empty() ? hasOtherLoops : m_sectionEdges.size() > 1 && m_newFace->numLoops() > 1)
      m_ctx.m_doubtfulFaces.insert(m_oldFace);
    *faceCut |= hasOtherLoops;
    return ERR_SUCCESS;
  }

  void drop(bool* faceCut) {
    dropFaceFromCut(&m_ctx, m_oldFace);
    for (Edge* edge : m_sectionEdges)
      if (m_ctx.m_newGeom->ownsEdge(edge)) m_ctx.m_newGeom->removeEdge(edge);  // else it has gone with the face
    m_sectionEdges.clear();
    m_newFace = nullptr;
    *faceCut = false;
  }

  // --- Regions

  Err cutRegions(bool* faceCut) {
    if (m_oldFace->numFaceRegions() == 0) return ERR_SUCCESS;
    Arr<Edge*> regionEdges;
    Face* const outerParent = std::exchange(m_ctx.m_parentFace, m_newFace);
    Err const err = cutEachRegion(&regionEdges);
    m_ctx.m_parentFace = outerParent;

    bool isConsistent = true;
    for (Edge const* edge : regionEdges) isConsistent &= edge->getSide(m_ctx.m_cutFace) >= 0;
    if (err || !isConsistent) {
      m_sectionEdges.appendAll(regionEdges);
      if (err) return err;
      A_WARN(5, "Inconsistency in cutFaceWithPlane.");
      drop(faceCut);
      return ERR_SUCCESS;
    }
    // The section of the face itself bounds the cut face.
    for (Edge* edge : regionEdges) edge->setFace(edge->getSide(m_ctx.m_cutFace), nullptr);
    return ERR_SUCCESS;
  }

  Err cutEachRegion(Arr<Edge*>* regionEdges) {
    for (GFaceRegionIter it(m_oldFace); !it.isDone(); it.increment()) {
      auto const* const region = dynamic_cast<Face const*>(it.current());
      if (!region) return A_FAIL(ERR_FAILURE, 5, "pFaceRegion is null in cutFaceWithPlane.");
      bool regionCut = false;
      Err const err = cutFaceWithPlane(region, regionEdges, &m_ctx, &regionCut, m_options);
      if (err && m_options.getHandleFaceRegionFailure()) return err;
    }
    return ERR_SUCCESS;
  }

  Face const* m_oldFace;
  PlaneCutContext& m_ctx;
  CutWithPlaneOptions const& m_options;
  bool m_handlesEdgesInPlane, m_isTraced;
  double m_defaultTol;
  Face* m_newFace = nullptr;
  Arr<CutPoint> m_cutPoints;
  Arr<UVCutPoint> m_sectionPnts;  // at poles, and where the section touches an edge that isn't kept
  Arr<Edge*> m_newEdges, m_sectionEdges;
};

}

Err cutFaceWithPlane(Face const* oldFace, Arr<Edge*>* cutEdges, PlaneCutContext* ctx, bool* faceCut,
                     CutWithPlaneOptions const& options) {
  *faceCut = false;
  static std::atomic<bool> hasWarned{false};
  if (edgesInCutPlaneAreHandled(options) && !options.getUseVertexTol() && !hasWarned.exchange(true))
    A_WARN(5, "If bHandleEdgeInCutPlane is true, bUseVertexTol should also be true.");
  return FaceCutter(oldFace, *ctx, options).cut(cutEdges, faceCut);
}
