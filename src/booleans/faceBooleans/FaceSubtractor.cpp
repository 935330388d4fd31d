#include "booleans/faceBooleans/FaceSubtractor.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/queries/PointInsideFace.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "history/FaceHist.h"
#include "history/GeomTable.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/faceSplitting/SplitFacesWithGeom.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceSubtractor";

FaceSubtractor::FaceSubtractor(Face const* face, Arr<Edge const*> const& edges, TessEpsCntrl const& tolerance)
    : m_pFace(face), m_edges(edges), m_pCutter(new Geometry(tolerance)) {}

FaceSubtractor::FaceSubtractor(Face const* face, Arr<Edge*> const& edges, TessEpsCntrl const& tolerance)
    : FaceSubtractor(face, Arr<Edge const*>(), tolerance) {
  for (Edge const* edge : edges) m_edges.append(edge);
}

FaceSubtractor::FaceSubtractor(Face const* face, TessEpsCntrl const& tolerance)
    : FaceSubtractor(face, Arr<Edge const*>(), tolerance) {
  if (!face) return;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) m_edges.append(it.data());
}

FaceSubtractor::FaceSubtractor(FaceSubtractor&& other) noexcept = default;
FaceSubtractor& FaceSubtractor::operator=(FaceSubtractor&& other) = default;
FaceSubtractor::~FaceSubtractor() = default;

// The walls

static constexpr double WALL_HEIGHT = 1;

namespace {

// Numbers the curves of all loops, and remembers on which of them walls are to stand. A line that closes a gap beside such a
// curve is one too.
class MyGapTagHelper : public GapTagHelper {
 public:
  int getJogTag(GCurve*, int number, int tagBefore, int tagAfter) override {
    if (isTracked(tagBefore) || isTracked(tagAfter)) m_tracked.append(number);
    m_nextTag = std::max(m_nextTag, number + 1);
    return number;
  }
  int makeTag(bool isTracked) {
    if (isTracked) m_tracked.append(m_nextTag);
    return m_nextTag++;
  }
  int getNextTag() const { return m_nextTag; }
  bool isTracked(int tag) const { return std::find(m_tracked.begin(), m_tracked.end(), tag) != m_tracked.end(); }

 private:
  Arr<int> m_tracked;
  int m_nextTag = 0;
};

}

static bool contains(Arr<Edge const*> const& edges, Edge const* edge) {
  return std::find(edges.begin(), edges.end(), edge) != edges.end();
}

static bool hasOneOf(Arr<Edge const*> const& edges, EdgeLoop const* loop) {
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
    if (contains(edges, it.data())) return true;
  return false;
}

// Null on failure.
template <class Predicate>
static Owner<CurveLoop> convertLoop(EdgeLoop const* edges, Face const* face, Predicate carriesWall,
                                    TessEpsCntrl const& tols, MyGapTagHelper* tags) {
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  int numEdges = 0;
  for (ConstEdgeLoopIter it(edges); !it.isDone(); it.increment(), ++numEdges) {
    Owner<GCurve> curve = it.data()->convertToCrv(face, /*simpleCurvesOnly=*/true, /*tightFitTol=*/false,
                                                  /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!curve) continue;
    curve->setTag(tags->makeTag(carriesWall(it.data())));
    loop->appendOwned(std::move(curve));
  }
  if (loop->numCurves() < numEdges) {
    TrimCurvesOptions options(tols);
    options.connectNonInt().gapTagHelper(tags).startJogTag(tags->getNextTag());
    if (loop->trimCurvesToNbrs(options, /*removed=*/nullptr, /*cleanUp=*/true)) return nullptr;
  }
  if (loop->aggregateAdjacentCurves(tols))
    return A_FAIL(nullptr, 8, "FaceSubtractor failed to aggregate similar curves when making loop to extrude");
  return loop;
}

// Leaves the walls alone, turned round. The caps and the walls on other curves go.
static Err keepTrackedWalls(Geometry* cutter, GeomGenerator const& generator, MyGapTagHelper const& tags,
                            bool* areAllKept) {
  *areAllKept = true;
  Arr<Face*> faces;
  for (ActiveFaceIter it(cutter); !it.isDone(); it.increment()) faces.append(it.data());
  for (Face* face : faces) {
    face->notifyWatcherBeforeChange();
    face->flipNormal();
    FaceHist hist;
    if (generator.getFaceHistForId(face->getTag(), &hist)) return ERR_FAILURE;
    int const type = hist.getKeys()[0];
    bool const isCap = type == ExtrusionEnd0 || type == ExtrusionEnd1;
    bool const isOnOtherCurve = type == ExtrusionOfCurve && !tags.isTracked(hist.getKeys()[1]);
    if (isCap || isOnOtherCurve) cutter->removeFace(face, /*makeInactive=*/true);
    if (isOnOtherCurve) *areAllKept = false;
  }
  return ERR_SUCCESS;
}

Err FaceSubtractor::init(bool onlyOpenEdges) {
  Err const err = buildCutter(onlyOpenEdges);
  // A part of the walls would cut too little.
  if (err && m_pCutter) m_pCutter->removeAll();
  m_bInitialised = !err;
  return err;
}

Err FaceSubtractor::buildCutter(bool onlyOpenEdges) {
  if (!m_pFace || !m_pCutter) return ERR_BAD_ARGUMENTS;
  if (m_edges.empty()) return ERR_SUCCESS;
  XYZ pnt, normal;
  if (!m_pFace->getSurface() || m_pFace->surfaceType() != SURF_TYPE_PLANE ||
      m_pFace->evaluateAtCenterOfEnvelope(pnt, nullptr, nullptr, normal))
    return ERR_FAILURE;
  auto const carriesWall = [&](Edge const* edge) {
    return contains(m_edges, edge) && (!onlyOpenEdges || !edge->getOtherFace(m_pFace));
  };
  MyGapTagHelper tags;
  OwnerArr<CurveLoop> loops;
  for (EdgeLoop const* loop = m_pFace->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!hasOneOf(m_edges, loop)) continue;
    loops.append(convertLoop(loop, m_pFace, carriesWall, m_pCutter->getTessEpsCntrl(), &tags));
    if (!loops[loops.size() - 1]) return ERR_FAILURE;
  }
  if (loops.empty()) return A_FAIL(ERR_FAILURE, 8, "cutting loop not found");

  LocalGeomGenerator generator;
  GeneratorSwitcher switcher;
  switcher.setAndSwitch(m_pCutter.get(), &generator);
  if (m_pCutter->extrudeCurveLoops(loops, normal, /*distance=*/WALL_HEIGHT, /*bottomType=*/-1, /*topType=*/-1,
                                   /*capKey=*/-1, /*edgeKey=*/-1, ElementId(), ElementId()))
    return A_FAIL(ERR_FAILURE, 8, "failed to extrude curve loop");
  return keepTrackedWalls(m_pCutter.get(), generator, tags, &m_isClosed);
}

// Cutting

// Where a point well inside the piece lies. On the boundary: this tells nothing, or the piece is missing or too thin.
static PntWithinState findPlace(Face const* piece, Face const* face, TessEpsCntrl const& tols) {
  UV uv;
  XYZ pnt;
  PntWithinState state;
  if (!piece || findAPointInsideFace(piece, uv, tols)) return PNT_ON_BOUNDARY;
  piece->evaluate(uv, pnt);
  return face->pntxyzWithinFace(pnt, tols, &state) ? PNT_ON_BOUNDARY : state;
}

// Decided by the first point of the piece that isn't on the boundary of the face.
// isBetweenWalls: these would have parted it at an opening, so that any point inside tells.
static Err isFaceInsideFace(Face const* piece, Face const* face, bool isBetweenWalls, TessEpsCntrl const& tols,
                            bool* isInside) {
  *isInside = false;
  PntWithinState state;
  Arr<double[3]> pnts;
  for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment()) {
    pnts.clear();
    if (it.data()->evaluatePnts(&pnts)) return ERR_FAILURE;
    for (double const(&pnt)[3] : pnts) {
      if (face->pntxyzWithinFace(pnt, tols, &state)) return ERR_FAILURE;
      if (state == PNT_ON_BOUNDARY) continue;
      *isInside = state == PNT_INSIDE;
      return ERR_SUCCESS;
    }
  }
  state = isBetweenWalls ? findPlace(piece, face, tols) : PNT_ON_BOUNDARY;
  XYZ centre;  // may lie in an opening
  if (state == PNT_ON_BOUNDARY &&
      (piece->evaluateAtCenterOfEnvelope(centre) || face->pntxyzWithinFace(centre, tols, &state)))
    return ERR_FAILURE;
  *isInside = state == PNT_INSIDE;
  return ERR_SUCCESS;
}

// Whether walls on all edges part the piece: it ends neither above nor below them.
static bool endsBetweenWalls(Face const* piece, Face const* face, double tol) {
  XYZ foot, normal;
  if (face->evaluateAtCenterOfEnvelope(foot, nullptr, nullptr, normal)) return false;
  Arr<double[3]> pnts;
  for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment()) {
    if (it.data()->evaluatePnts(&pnts)) return false;
    for (double const(&pnt)[3] : pnts) {
      double const height = vecDot(XYZ(pnt) - foot, normal);
      if (height < -tol || height > WALL_HEIGHT + tol) return false;
    }
  }
  return true;
}

static void hideFaceEdges(Face* face) {
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) it.data()->setVisibleType(VT_HIDDEN);
}

static Err moveLoops(Face* from, Face* to) {
  return from->remapAllLoops(to, /*updateEnvelopes=*/true, /*keepEdgePnts=*/false);
}

Err FaceSubtractor::removeOverlap(Geometry* geometry, Face* face, bool* changed, Face* absorber) const {
  if (changed) *changed = false;
  if (!geometry || !face || !m_pFace || !m_pCutter) return ERR_BAD_ARGUMENTS;
  if (!face->getFirstLoop()) return ERR_SUCCESS;
  if (!m_bInitialised) return A_FAIL(ERR_FAILURE, 8, "FaceSubtractor has not been initialised.");
  if (m_edges.empty()) return ERR_SUCCESS;

  bool isSplit = false;
  Arr<Face*> pieces;
  if (splitDisjointContoursIntoSeparateFaces(face, geometry, /*keepFirstOnFace=*/false, /*addToGeometry=*/true,
                                             &isSplit, &pieces))
    return ERR_FAILURE;
  if (!isSplit) {
    Face* const copy = face->copy(/*hist=*/nullptr, geometry, /*copyEnvelope=*/false, /*geomTakesFace=*/true);
    if (!copy) return ERR_FAILURE;
    copy->setTag(face->getTag());  // from which the tags of what it is cut into follow
    if (moveLoops(face, copy)) return ERR_FAILURE;
    pieces.clear();
    pieces.append(copy);
  }
  Err err = ERR_SUCCESS;
  for (Face* piece : pieces) {
    err = removeOverlapFromPiece(geometry, piece, face, changed, absorber);
    if (err) break;
  }
  // The copy has the tag of the face, so that it can't stay beside it.
  if (err && !isSplit && !moveLoops(pieces[0], face)) geometry->removeFace(pieces[0], /*makeInactive=*/false);
  // A copy that went took the face's entry with it.
  if (GeomGenerator* const generator = geometry->getCurGeomGenerator()) {
    if (GeomTable* const table = generator->getGeomTableForWrite(); table && face->getTag() != -1)
      table->updateGNodeRecord(nullptr, face->getTag(), face);
  }
  face->setInactive(!face->getFirstLoop());
  return err;
}

Err FaceSubtractor::removeOverlapFromPiece(Geometry* geometry, Face* piece, Face* target, bool* changed,
                                           Face* absorber) const {
  crs::Set<Face*> const toSplit = {piece};
  crs::Set<Face*> inFront;
  crs::Map<Face*, Face*> newFaces;
  bool const isClosed = m_isClosed && endsBetweenWalls(piece, m_pFace, m_pCutter->getVertexTol());
  Err const err = splitFacesWithGeom(geometry, m_pCutter.get(), &toSplit, &newFaces, /*copyTagOnEdgeSplit=*/true,
                                     /*mergeBySide=*/true, /*splitSelfTouchingLoops=*/false, &inFront, isClosed);
  Face *covered = nullptr, *rest = piece;
  if (err == ERR_NOT_APPLICABLE) {
    bool isInside;
    if (isFaceInsideFace(piece, m_pFace, isClosed, m_pCutter->getTessEpsCntrl(), &isInside)) return ERR_FAILURE;
    if (isInside) std::swap(covered, rest);
  } else if (err) {
    return ERR_FAILURE;
  } else if (auto const found = newFaces.find(piece); found != newFaces.end()) {
    // The walls look to the covered side, which may be that of the piece itself.
    covered = found->second;
    if (inFront.count(piece)) std::swap(covered, rest);
  }

  // Pieces that walls on the whole boundary part lie inside or outside, but for slivers. These may have decided above.
  if (isClosed && !m_pFace->getFirstLoop()->nextLoop()) {
    PntWithinState const placeOfCovered = findPlace(covered, m_pFace, m_pCutter->getTessEpsCntrl());
    PntWithinState const placeOfRest = findPlace(rest, m_pFace, m_pCutter->getTessEpsCntrl());
    if (placeOfCovered != PNT_INSIDE && placeOfRest != PNT_OUTSIDE && placeOfCovered != placeOfRest)
      std::swap(covered, rest);
  }

  if (covered) {
    if (changed) *changed = true;
    if (!absorber) {
      hideFaceEdges(covered);
    } else if (moveLoops(covered, absorber)) {
      return ERR_FAILURE;
    }
    geometry->removeFace(covered, /*makeInactive=*/false);
  }
  if (!rest) return ERR_SUCCESS;
  if (moveLoops(rest, target)) return ERR_FAILURE;
  geometry->removeFace(rest, /*makeInactive=*/false);
  return ERR_SUCCESS;
}
