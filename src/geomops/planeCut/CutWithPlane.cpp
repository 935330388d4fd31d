// The plane cut of whole bodies. Its steps are told in docs/how-it-works.md.
#include <optional>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "geomops/planeCut/CopyWithoutOpenSections.h"
#include "geomops/planeCut/CutFaceLoops.h"
#include "geomops/planeCut/CutFaceWithPlane.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/planeCut/FilmBesidePlane.h"
#include "history/GeomGenerator.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"
#include "topology/validation/IsSound.h"

static char const A_SOURCE[] = "GeomXSec";

namespace {

// Its normal is opposite to that of the caller's plane, so that it points out of the part that is kept.
Owner<Plane> makeCuttingPlane(Plane const& plane) {
  XYZ x, y, normal, origin;
  plane.getVecs(x, y, normal, origin);
  return Owner<Plane>(new Plane(x, plane.getOrientFlag() ? -y : y, origin));
}

// The body with its generator, but without faces.
Geometry* makeEmptyCopy(Geometry const& body, CutWithPlaneOptions const& options) {
  auto* const copy = new Geometry(body);
  copy->setCurGeomGenerator(options.getNoGeomGenerator() ? nullptr : body.getCurGeomGenerator());
  return copy;
}

bool hasOpenLoop(Face const& face) {
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop())
    if (loop->isOpen()) return true;
  return false;
}

bool hasOpenLoop(Geometry const& geom, crs::Set<Face const*> const& ignoredFaces = {}) {
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment())
    if (hasOpenLoop(*it.data()) && !ignoredFaces.count(it.data())) return true;
  return false;
}

class BodyCutter {
 public:
  BodyCutter(Geometry const& body, Plane const& plane, CutWithPlaneOptions const& options, bool keepsNeedles)
      : m_body(body),
        m_resultOwner(makeEmptyCopy(body, options), /*generator=*/nullptr),
        m_result(*m_resultOwner),
        m_options(options),
        m_handlesEdgesInPlane(edgesInCutPlaneAreHandled(options)),
        m_ctx(&m_result, &body, makeCuttingPlane(plane), options.getExtraKey(), options.getCreateNewFaceHistories()),
        m_cutFace(m_ctx.m_cutFace) {
    m_ctx.m_keepsNeedles = keepsNeedles && m_handlesEdgesInPlane;
  }

  // After a failure the result is of no use.
  Err cut() {
    if (cutFaces() || closeCut() || hasLostSection()) return refuse();
    findWhatIsKept();
    if (!m_cutFace->getFirstLoop() || !hasTwoEdges(m_cutFace->getFirstLoop())) {
      m_cutFace->updateEnvelope(/*updateLoops=*/true);
      m_cutFace->setInactive();
    }
    if (findSlit()) return ERR_FAILURE;
    if (needsRepair() && repairCutFace()) return ERR_CUT_FACE;
    if (repairTouchedFaces() || (isSpoilt() && isSoundSolid(m_body))) return refuse();
    m_isFullyOutside = !m_hasCut && !m_keepsSome && !m_hasFailedFace;
    m_isRefused = m_hasCut && !m_keepsSome && !m_hasFailedFace;
    if (m_isFullyInside || (!m_keepsSome && !m_hasFailedFace)) return ERR_FAILURE;
    if (m_options.getCreateOnlyCutFace()) leaveCutFaceAlone();
    return ERR_SUCCESS;
  }

  bool isFullyInside() const { return m_isFullyInside; }
  bool isFullyOutside() const { return m_isFullyOutside; }
  bool isRefused() const { return m_isRefused; }  // a failure, but for bodies on one side of the plane
  bool hasSpoiltBody() const {
    return !m_options.getCreateOnlyCutFace() && !isSoundSolid(m_result) && isSoundSolid(m_body);
  }
  // The section of a shell is open itself, and stays so in later cuts.
  bool hasTornFace() const {
    if (!hasOpenLoop(m_result)) return false;
    crs::Set<Face const*> openFaces;
    for (auto const& [oldFace, newFace] : m_ctx.m_faceMap)
      if (hasOpenLoop(*oldFace)) openFaces.insert(newFace);
    if (hasOpenLoop(m_body) || m_body.isGeometryOpen()) openFaces.insert(m_cutFace);
    return hasOpenLoop(m_result, openFaces);
  }
  Geometry* releaseResult() { return m_resultOwner.relinquish(); }

  Face* getCutFace() const {
    return m_cutFace && (m_options.getReturnInactiveCutFace() || m_cutFace->isActive()) ? m_cutFace : nullptr;
  }

  void getFaceMap(crs::Map<Face const*, Face const*>* newToOld) const {
    for (auto const& [oldFace, newFace] : m_ctx.m_faceMap)
      if (oldFace && newFace) (*newToOld)[newFace] = oldFace;
  }

 private:
  // Without the warning it would seem that the body lies on one side of the plane.
  Err refuse() {
    m_isFullyInside = !m_options.getFixDefectForOutputIsFullyInside();
    return A_FAIL(ERR_FAILURE, 5, "Failure during cross-section");
  }

  // --- Faces

  Err cutFaces() {
    GeomGenerator const* const generator = m_result.getCurGeomGenerator();
    bool const countsByFace = generator && !generator->oldCutWithPlaneHistoryKeys();
    for (ConstActiveFaceIter it(&m_body); !it.isDone(); it.increment()) {
      Face const* const face = it.data();
      if (countsByFace) m_ctx.m_edgeCounter = 0;
      bool faceCut = false;
      Err const err = cutFaceWithPlane(face, &m_cutEdges, &m_ctx, &faceCut, m_options);
      m_hasFailedFace |= err != ERR_SUCCESS;
      if (err && !face->isFlagSet(GF_TWO_SIDED)) {
        if (err == ERR_SINGULAR) continue;
        return ERR_FAILURE;
      }
      noteNewFace(findNewFace(&m_ctx, face));
      m_hasCut |= faceCut;
    }
    return ERR_SUCCESS;
  }

  void noteNewFace(Face const* newFace) {
    if (!newFace) {
      m_keepsAll = false;
      return;
    }
    if (!m_keepsSome) m_visibleType = newFace->getVisibleType();
    m_visibleTypesAgree &= newFace->getVisibleType() == m_visibleType;
    m_keepsSome = true;
  }

  // All edges can lie on one side of the plane while a section runs between them. One that couldn't be followed from the only
  // vertex it has is missing then, and a place inside its face lies clearly on the side that the face isn't on.
  bool hasLostSection() const {
    if (m_hasCut || m_hasFailedFace || !m_ctx.m_isDoubtful) return false;
    for (ConstActiveFaceIter it(&m_body); !it.isDone(); it.increment()) {
      Arr<double[3]> beyond;
      beyond.append(findNewFace(&m_ctx, it.data()) ? m_ctx.m_normal : -m_ctx.m_normal);
      Arr<Arr<UV>> farthest;
      if (it.data()->findInteriorExtremaInDirections(beyond, /*minPnts=*/nullptr, &farthest)) continue;
      for (UV const& uv : farthest[0]) {
        XYZ pnt;
        it.data()->evaluate(uv, pnt);
        if (vecDot(pnt - m_ctx.m_plane->getOrigin(), beyond[0]) > m_result.getVertexTol()) return true;
      }
    }
    return false;
  }

  // --- The cut face

  Err closeCut() {
    if (!m_hasCut || m_cutEdges.empty()) return ERR_SUCCESS;
    if (m_keepsSome && m_visibleTypesAgree) m_cutFace->setVisibleType(m_visibleType);
    return buildLoopsFromCutEdges(m_cutFace, &m_cutEdges, m_result.getTessEpsCntrl(), /*useSideFlag=*/true,
                                  /*rebuildFlag=*/m_handlesEdgesInPlane, &m_isAmbiguous);
  }

  void findWhatIsKept() {
    if (!m_hasCut) {
      m_isFullyInside = m_keepsAll;
    } else if (!m_keepsSome && !m_hasFailedFace) {
      A_WARN(5, "Failure during cross-section");
      m_isFullyInside = !m_options.getFixDefectForOutputIsFullyInside();
    }
  }

  static bool hasTwoEdges(EdgeLoop const* loop) { return loop->first() && loop->first() != loop->last(); }

  // Looks for an edge that runs back along the one before it.
  Err findSlit() {
    for (EdgeLoop const* loop = m_cutFace->getFirstLoop(); loop && !m_hasSlit; loop = loop->nextLoop()) {
      if (loop->isOpen()) continue;
      for (ConstEdgeLoopIter it(loop); !it.isDone() && !m_hasSlit; it.increment()) {
        Edge const *const edge = it.data(), *const next = edge->next(m_cutFace);
        if (!next) return A_FAIL(ERR_FAILURE, 5, "Null cut face edge pointer.");
        XYZ dir, nextDir;
        if (edge->evalxyz(1, m_cutFace, /*xyz=*/nullptr, dir, /*d2=*/nullptr) ||
            next->evalxyz(0, m_cutFace, /*xyz=*/nullptr, nextDir, /*d2=*/nullptr)) {
          return A_FAIL(ERR_FAILURE, 5, "Evaluating the edge derivative failed.");
        }
        if (vecsAreParallel(dir, nextDir) != -1) continue;
        Arr<EdgeOverlap> overlaps;
        if (findEdgeOverlaps(edge, next, m_body.getVertexTol(), &overlaps)) return ERR_FAILURE;
        m_hasSlit = !overlaps.empty();
      }
    }
    return ERR_SUCCESS;
  }

  // --- Repairs

  // Sections meet the edges of a face in vertices only. One that runs along an edge within the tolerance can touch it elsewhere.
  // Repairs divide edges that the faces share with the cut face, whose turn comes once more at the end.
  //
  // What is kept of a needle-thin face can be narrower than the tolerance: its sides become one edge, and nothing is left of it.
  Err repairTouchedFaces() {
    bool const mayRepair = m_ctx.m_isDoubtful || m_ctx.m_keepsNeedles, mayLink = mayRepair || m_ctx.m_isAmbiguous;
    if (!m_handlesEdgesInPlane || !mayLink || m_options.getCreateOnlyCutFace()) return ERR_SUCCESS;
    for (ConstActiveFaceIter it(&m_body); !it.isDone(); it.increment()) {
      Face* newFace = findNewFace(&m_ctx, it.data());
      bool const isDoubtful = m_hasRepaired || m_ctx.m_keepsNeedles || m_ctx.m_doubtfulFaces.count(it.data()) ||
                              m_ctx.m_doubtfulFaces.count(newFace);
      if (!newFace || !isDoubtful || isSound(newFace) || !isSound(it.data())) continue;
      if (m_ctx.m_isAmbiguous && linkAsInOldFace(newFace, it.data(), m_ctx)) return ERR_FAILURE;
      if (!mayRepair || isSound(newFace)) continue;
      if (repairFace(newFace, /*mergedEdges=*/nullptr) || !(newFace || m_ctx.m_keepsNeedles)) return ERR_FAILURE;
      if (!newFace) m_ctx.m_faceMap.erase(it.data());
    }
    return m_hasRepaired && m_cutFace && !isSound(m_cutFace) ? repairCutFace() : ERR_SUCCESS;
  }

  bool needsRepair() const {
    if (m_options.getFixCutFaceDegenercies() && (m_isAmbiguous || m_hasSlit) &&
        (m_options.getReturnInactiveCutFace() || m_cutFace->isActive())) {
      return true;
    }
    return m_handlesEdgesInPlane && !isCutFaceValid();
  }

  bool isCutFaceValid() const {
    GeomValidationOptions options;  // with a warning
    options.setAllowBorderlineIntersections(true);
    // With that option the kept faces have no loops, and next to active faces without loops no face is valid.
    Arr<Face*> const keptFaces = m_options.getCreateOnlyCutFace() ? leaveCutFaceAlone() : Arr<Face*>();
    bool const isValid = m_cutFace->validate(m_result.getTessEpsCntrl(), options, /*info=*/nullptr);
    for (Face* face : keptFaces) face->setInactive(false);
    return isValid;
  }

  bool isSound(Face const* face) const { return isSoundFace(*face, m_result.getTessEpsCntrl()); }

  Err repairCutFace() {
    Arr<Edge*> mergedEdges;
    if (repairFace(m_cutFace, &mergedEdges)) return ERR_FAILURE;
    return m_hasSlit && !m_result.getCurGeomGenerator() ? tagMergedEdges(mergedEdges) : ERR_SUCCESS;
  }

  // The face becomes null when it was no more than a sliver.
  Err repairFace(Face*& face, Arr<Edge*>* mergedEdges) {
    bool wasRemoved = false;
    if (fixFaceDegeneracies(&m_result, face, /*version=*/m_handlesEdgesInPlane ? 2 : 1, /*keepUniformLoops=*/true,
                            /*splitIntoFaces=*/!m_handlesEdgesInPlane, &wasRemoved, /*orientationFlipped=*/nullptr,
                            /*changed=*/nullptr, mergedEdges)) {
      return ERR_FAILURE;
    }
    if (wasRemoved) face = nullptr;
    m_hasRepaired = true;
    return ERR_SUCCESS;
  }

  // Whether the section has a gap, or a repair has left its face or one behind the same edges invalid.
  bool isSpoilt() const {
    if (m_result.isGeometryOpen()) return true;
    if (!m_hasRepaired) return false;
    // Without the loops of the other faces only the direction of its own can be told.
    if (m_options.getCreateOnlyCutFace()) return m_cutFace && !m_cutFace->loopsOrientOk();
    for (ConstActiveFaceIter it(&m_result); !it.isDone(); it.increment())
      if (!isSound(it.data())) return true;
    return false;
  }

  // Without a generator every edge has the tag of the old one on which it lies. There may be none, or one whose face has no
  // tag, as after an earlier cut.
  Err tagMergedEdges(Arr<Edge*> const& edges) const {
    for (Edge* edge : edges) {
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null merged coincident edge pointer.");
      int tag = -1;
      if (findTagOfCoincidentOldEdge(&m_ctx, edge, &tag) || tag < 0)
        A_WARN(5, "Merged coincident edge will have tag -1.");
      edge->setTag(tag);
    }
    return ERR_SUCCESS;
  }

  // Makes the other faces inactive, and returns them.
  Arr<Face*> leaveCutFaceAlone() const {
    Arr<Face*> others;
    for (ActiveFaceIter it(&m_result); !it.isDone(); it.increment()) {
      if (it.data() == m_cutFace) continue;
      it.data()->setInactive();
      others.append(it.data());
    }
    return others;
  }

  Geometry const& m_body;
  GeometryOwner m_resultOwner;
  Geometry& m_result;
  CutWithPlaneOptions const m_options;
  bool m_handlesEdgesInPlane;
  PlaneCutContext m_ctx;
  Face* m_cutFace;                         // null: its repair has left nothing of it
  Arr<Edge*> m_cutEdges;                   // the section of all faces
  VisibleType m_visibleType = VT_VISIBLE;  // of the first face that was kept
  bool m_visibleTypesAgree = true;
  bool m_keepsSome = false, m_keepsAll = true, m_hasCut = false;
  bool m_hasFailedFace = false;  // that could be left out
  bool m_isAmbiguous = false, m_hasSlit = false, m_hasRepaired = false;
  bool m_isFullyInside = false, m_isFullyOutside = false, m_isRefused = true;
};

}

// Callers may take a body whose cut is refused for whole, and a face with an open loop gets no triangles. So there is a second
// try, with edges in the plane handled and needles closed. Where a face lies a trace beside the plane and spoils the half, its
// own plane cuts.
static Err cutInTwoTries(Geometry const& body, Plane const& plane, CutWithPlaneOptions const& options,
                         std::optional<BodyCutter>* cutter) {
  DbgReportHold reports;
  auto const cutAt = [&](Plane const& cutPlane, CutWithPlaneOptions const& cutOptions, bool keepsNeedles) {
    reports.drop();
    cutter->emplace(body, cutPlane, cutOptions, keepsNeedles);  // the last result has left the table of tags by then
    return (*cutter)->cut();
  };
  Err const err = cutAt(plane, options, /*keepsNeedles=*/false);
  if (err && !(*cutter)->isRefused()) return err;
  Owner<Plane> const planeOfFilm = findPlaneOfFilm(body, plane);
  if (!err && !(*cutter)->hasTornFace() && !(planeOfFilm && (*cutter)->hasSpoiltBody())) return err;

  Err const secondErr = cutAt(planeOfFilm ? *planeOfFilm : plane,
                              CutWithPlaneOptions(options).setHandleEdgeInCutPlane(true).setUseVertexTol(true),
                              /*keepsNeedles=*/isSoundSolid(body));
  return (*cutter)->isRefused() ? cutAt(plane, options, /*keepsNeedles=*/false) : secondErr;
}

// The open section of an earlier plane may keep this one from cutting a shell. Then the rest of the shell is cut. If
// that is refused as well, the answer is the one for the whole shell, which may tell the caller to keep it.
static Err cutAcrossOpenSections(Geometry const& body, Plane const& plane, CutWithPlaneOptions const& options,
                                 std::optional<BodyCutter>* cutter, Owner<Geometry>* rest,
                                 crs::Map<Face const*, Face const*>* restToBody) {
  DbgReportHold reports;
  Err const err = cutInTwoTries(body, plane, options, cutter);
  if (!err || !(*cutter)->isRefused() || !hasOpenLoop(body)) return err;
  *rest = copyWithoutOpenSections(body, plane, restToBody);
  if (!*rest) return err;
  reports.drop();
  Err const restErr = cutInTwoTries(**rest, plane, options, cutter);
  if (!restErr || !(*cutter)->isRefused()) return restErr;
  reports.drop();
  return cutInTwoTries(body, plane, options, cutter);
}

// The half, the caller's; null when there is none.
static Geometry* cutBody(Geometry const& body, Plane const& plane, CutWithPlaneOptions const& options,
                         bool* fullyInside, bool* fullyOutside, Face** cutFace,
                         crs::Map<Face const*, Face const*>* faceMap, Err* err) {
  if (faceMap) faceMap->clear();
  if (cutFace) *cutFace = nullptr;
  Owner<Geometry> rest;
  crs::Map<Face const*, Face const*> restToBody;
  std::optional<BodyCutter> cutter;
  Err const outcome = cutAcrossOpenSections(body, plane, options, &cutter, &rest, &restToBody);
  if (err) *err = outcome;
  if (fullyInside) *fullyInside = cutter->isFullyInside();
  if (fullyOutside) *fullyOutside = cutter->isFullyOutside();
  if (outcome) return nullptr;
  if (cutFace) *cutFace = cutter->getCutFace();
  if (faceMap) cutter->getFaceMap(faceMap);
  if (faceMap && rest)
    for (auto& [newFace, oldFace] : *faceMap) oldFace = restToBody[oldFace];
  return cutter->releaseResult();
}

Geometry* Geometry::cutWithPlane(Plane const& plane, CutWithPlaneOptions const& options, bool* fullyInside,
                                 Face** cutFace, crs::Map<Face const*, Face const*>* faceMap, Err* err) const {
  return cutBody(*this, plane, options, fullyInside, /*fullyOutside=*/nullptr, cutFace, faceMap, err);
}

void Geometry::cutWithPlaneInPlace(Plane const& plane, CutWithPlaneOptions const& options, bool* fullyInside,
                                   Face** cutFace, crs::Map<Face const*, Face const*>* faceMap) {
  bool isFullyInside = false, isFullyOutside = false;
  Face* newCutFace = nullptr;
  Owner<Geometry> const result(
      cutBody(*this, plane, options, &isFullyInside, &isFullyOutside, &newCutFace, faceMap, /*err=*/nullptr));
  if (result || isFullyOutside) {
    removeAll();
    if (result) transferContent(result.get());
    if (!options.getWantASolid() && newCutFace) {
      removeFace(newCutFace, /*makeInactive=*/false);
      newCutFace = nullptr;
    }
  } else if (!isFullyInside) {
    A_WARN(5, "The plane cut has failed and leaves the geometry as it was.");
  }
  if (GeomGenerator* const generator = getCurGeomGenerator()) putGeomInTable(generator->getGeomTableForWrite());
  if (fullyInside) *fullyInside = isFullyInside;
  if (cutFace) *cutFace = newCutFace;
}
