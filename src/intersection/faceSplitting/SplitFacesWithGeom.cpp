#include "intersection/faceSplitting/SplitFacesWithGeom.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "geomops/sewing/MergeFaces.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/HistForSplittingEdgeGenerator.h"
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"
#include "intersection/faceSplitting/SplitSelfTouchingLoops.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SortByTag.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SplitFacesWithGeom_QandD";

namespace {

class SPWGSplittingEdgeHistGen : public HistForSplittingEdgeGenerator {
 public:
  SPWGSplittingEdgeHistGen(int splitterFaceTag, int splitFaceTag)
      : m_splitterFaceTag(splitterFaceTag), m_splitFaceTag(splitFaceTag) {}

  void getHist(int xSegIdx, EdgeHist* hist) override {
    if (!hist) return A_WARN(8, "Null input pointer.");
    *hist = EdgeHist(GridEdge, xSegIdx, m_splitterFaceTag, m_splitFaceTag);
  }

 private:
  int m_splitterFaceTag, m_splitFaceTag;
};

struct SplitOptions {
  bool copyTagOnEdgeSplit, mergeBySide, splitSelfTouchingLoops, splitterIsClosed;
};

enum Side { SIDE_UNKNOWN, SIDE_BEHIND, SIDE_IN_FRONT };

// With more, each cuts only the pieces that it comes near: the number of pieces would grow with the square of theirs. Fewer cut
// all pieces, as cuts beside the splitter decide what happens in ambiguous cases.
constexpr size_t MANY_SPLITTER_FACES = 64;

class SplitterOfOneFace {
 public:
  SplitterOfOneFace(Geometry& geom, Face* faceToSplit, SplitOptions const& options)
      : m_geom(geom), m_tols(geom.getTessEpsCntrl()), m_faceToSplit(faceToSplit), m_options(options) {}

  // newFaces: the one behind the splitter and the one before it, when they are merged by side.
  Err split(Geometry const& splitter, Face* newFaces[2]) {
    if (listSplitterFaces(splitter)) return ERR_FAILURE;
    if (m_splitterFaces.empty()) return ERR_NOT_APPLICABLE;
    if (cutBySurfaces() || separateContours() || findCuts() || undoCutsOffSplitter()) return ERR_FAILURE;
    if (hasLostCut(splitter)) {
      if (joinPieces()) return ERR_FAILURE;
      return A_FAIL(ERR_FAILURE, 5, "A cut is missing: the splitter doesn't part the face.");
    }
    if (m_normalsOnCuts.empty()) return ERR_NOT_APPLICABLE;
    if (m_pieces.empty()) return A_FAIL(ERR_FAILURE, 5, "No faces remain after first merge.");
    if (classifyPieces()) return ERR_FAILURE;
    if (std::all_of(m_sides.begin(), m_sides.end(), [](Side side) { return side == SIDE_UNKNOWN; }))
      return ERR_NOT_APPLICABLE;
    return m_options.mergeBySide ? mergePiecesBySide(newFaces) : ERR_SUCCESS;
  }

 private:
  Err listSplitterFaces(Geometry const& splitter) {
    for (ConstActiveFaceIter it(&splitter); !it.isDone(); it.increment()) {
      if (m_geom.getCurGeomGenerator() && it.data()->getTag() == -1)
        return A_FAIL(ERR_FAILURE, 5, "Unset tag for splitter face.");
      m_splitterFaces.push_back(it.data());
    }
    // New tags follow the order in which faces are visited.
    sortByTag(m_splitterFaces.begin(), m_splitterFaces.end());
    return ERR_SUCCESS;
  }

  // Cuts

  Err cutBySurfaces() {
    m_pieces = {m_faceToSplit};
    if (cutPiecesBySurfaces() || cutAlongChords()) return ERR_FAILURE;
    if (!m_options.splitSelfTouchingLoops || m_pieces.size() == 1) return ERR_SUCCESS;
    for (Face* piece : m_pieces) {
      if (splitSelfIntersectingEdgeLoopsOfFace(piece, &m_geom, /*pLoopMap=*/nullptr, /*pDidSplit=*/nullptr))
        return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // A curve that closes within a piece cuts nothing until a line crosses it: that of a splitter face that came later, or else a
  // chord, which is undone with all cuts off the splitter.
  Err cutAlongChords() {
    for (Face const* splitterFace : m_splitterFaces) {
      Plane chord;
      auto const isUncut = [&](Face const* piece) {
        return findChord(piece, splitterFace, &chord) && !endsWithin(piece);
      };
      if (std::none_of(m_pieces.begin(), m_pieces.end(), isUncut)) continue;
      if (m_pieces.size() > 1 && cutPiecesBySurface(splitterFace)) return ERR_FAILURE;
      for (Face* piece : std::vector<Face*>(m_pieces)) {
        if (isUncut(piece) && cutAlongChord(piece, splitterFace, chord)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // Only what the chord parts is cut anew, and by that face alone: a face that cuts some of the pieces that it meets would seem
  // to have cut them all. Contours are separate by then, as some surfaces can't tell on which side of them one lies that they
  // don't cut.
  Err cutAlongChord(Face* piece, Face const* splitterFace, Plane const& chord) {
    std::erase(m_pieces, piece);
    std::vector<Face*> const others = std::exchange(m_pieces, {piece});
    int const chordTag = -2 - splitterFace->getTag();  // so that what is new has other keys than at the face itself
    if (cutBySurface(piece, chord, chordTag, /*flipNormal=*/false) || separateContours() ||
        cutPiecesBySurface(splitterFace))
      return ERR_FAILURE;
    m_pieces.insert(m_pieces.end(), others.begin(), others.end());
    return ERR_SUCCESS;
  }

  // Through a round splitter face that has not cut the piece. A little beside its middle, as a chord along the grid of a drawing
  // may just touch other round faces, and they can't be cut off along it. It doesn't run straight across either: it would pass
  // through the place that tells whether a concentric face has cut. But through both ends where these lie on the boundary, as at
  // a fillet: rounding leaves gaps there, through which the parts would stay joined.
  bool findChord(Face const* piece, Face const* splitterFace, Plane* chord) const {
    double corners[2][2], v;
    if (splitterFace->isPlanar() || splitterFace->getEnvelopeCorners(corners)) return false;
    UV uv;
    auto const meetsPiece = [&](double u, PntWithinState where) {
      Owner<GCurve> upright;
      return !splitterFace->getSurface()->createIsoparametricCurve(/*varyingIndex=*/1, corners[0][1], corners[1][1], u,
                                                                   &upright) &&
             passesThrough(piece, *upright, where, uv, &v);
    };
    if (!meetsPiece(std::lerp(corners[0][0], corners[1][0], 0.495), PNT_INSIDE)) return false;
    double const aside = std::lerp(corners[0][0], corners[1][0], 0.48);
    XYZ place, normal, along, across, ends[2];
    piece->evaluate(uv, place, nullptr, nullptr, normal);
    splitterFace->evaluate(UV(aside, v), nullptr, nullptr, nullptr, along);

    int numEnds = 0;
    for (double const u : {corners[0][0], corners[1][0]})
      if (meetsPiece(u, PNT_ON_BOUNDARY)) piece->evaluate(uv, ends[numEnds++]);
    if (numEnds == 2 && vecDist(ends[0], ends[1]) > m_tols.getVertexEps()) {
      place = ends[0];
      along = ends[1] - ends[0];
    }
    vecCross(normal, along, across);
    if (across.unit()) return false;
    chord->setArbitraryPlane(across, place);
    return true;
  }

  // Whether a side of a splitter face beyond which there is none stands within the piece. Then the curve stays open.
  bool endsWithin(Face const* piece) const {
    for (Face const* splitterFace : m_splitterFaces) {
      for (ConstEdgeLoopIter it(splitterFace); !it.isDone(); it.increment()) {
        XYZ ends[2];
        UV uv;
        double param;
        if (!it.data()->getOtherFace(splitterFace) && !it.data()->evalxyz(0, ends[0], nullptr, nullptr) &&
            !it.data()->evalxyz(1, ends[1], nullptr, nullptr) &&
            passesThrough(piece, GLine(ends), PNT_INSIDE, uv, &param))
          return true;
      }
    }
    return false;
  }

  // Inside the piece, or on its boundary. Not for a curve that ends above or below it, or runs along it.
  bool passesThrough(Face const* piece, GCurve const& curve, PntWithinState where, double* uv, double* param) const {
    Arr<double[2]> uvs;
    Arr<double> params;
    (void)intersectSurfWithCurve(piece->getSurface(), &curve, /*bounded=*/true, /*normalized=*/false, &uvs, &params,
                                 /*pnts=*/nullptr);
    for (int i = 0; i < uvs.size(); ++i) {
      XYZ normal, tangent;
      PntWithinState state;
      piece->evaluate(uvs[i], nullptr, nullptr, nullptr, normal);
      curve.evaluate(/*normalized=*/false, params[i], nullptr, nullptr, nullptr, tangent);
      if (std::abs(vecDot(tangent, normal)) * curve.approxLength() <= m_tols.getVertexEps() ||
          piece->isPntWithinFace(uvs[i], m_tols.getVertexEps(), &state) || state != where)
        continue;
      std::copy_n(uvs[i], 2, uv);
      *param = params[i];
      return true;
    }
    return false;
  }

  Err cutPiecesBySurfaces() {
    for (Face const* splitterFace : m_splitterFaces) {
      if (cutPiecesBySurface(splitterFace)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err cutPiecesBySurface(Face const* splitterFace) {
    if (!splitterFace->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Face has null surface.");
    Outline wall, box;
    bool const sparesPieces = m_splitterFaces.size() > MANY_SPLITTER_FACES && findBox(splitterFace, &wall);
    for (Face* piece : std::vector<Face*>(m_pieces)) {
      if (sparesPieces && findBox(piece, &box) && !box.intersects(wall, m_tols.getVertexEps())) continue;
      if (cutBySurface(piece, *splitterFace->getSurface(), splitterFace->getTag(), splitterFace->isNormalFlipped()))
        return ERR_FAILURE;
    }
    sortByTag(m_pieces.begin(), m_pieces.end());
    return ERR_SUCCESS;
  }

  // False: the face has no loops, and no bounds.
  bool findBox(Face const* face, Outline* box) const { return !face->computeBBox(m_tols, box) && !box->isEmpty(); }

  Err cutBySurface(Face* piece, Surface const& surface, int splitterTag, bool flipNormal) {
    if (m_geom.getCurGeomGenerator() && piece->getTag() == -1)
      return A_FAIL(ERR_FAILURE, 5, "Unset tag for split face");
    FaceHist const newFaceHist(SplitWithSurfaceFace, piece->getTag(), splitterTag);
    FaceHist const* const faceHists[2] = {nullptr, &newFaceHist};
    SPWGSplittingEdgeHistGen edgeHistGen(splitterTag, piece->getTag());
    Face* halves[2] = {nullptr, nullptr};
    if (splitFaceWithSurface(&m_geom, piece, surface, /*keepInputFace=*/true, halves, faceHists,
                             /*edgeHistId=*/-1, &edgeHistGen, /*splitEdgeHistGen=*/nullptr, /*addToGeometry=*/true,
                             /*flipSurfaceNormal=*/flipNormal, m_options.copyTagOnEdgeSplit,
                             /*splitDisjointComponents=*/false))
      return ERR_FAILURE;
    if (!halves[0]) return A_FAIL(ERR_FAILURE, 5, "splitFaceWithSurface returned empty face");
    if (halves[1]) m_pieces.push_back(halves[1]);
    return ERR_SUCCESS;
  }

  Err separateContours() {
    for (Face* piece : std::vector<Face*>(m_pieces)) {
      bool isSplit;
      Arr<Face*> newFaces;
      if (splitDisjointContoursIntoSeparateFaces(piece, &m_geom, /*keepFirstOnFace=*/true, /*addToGeometry=*/true,
                                                 &isSplit, &newFaces))
        return ERR_FAILURE;
      m_pieces.insert(m_pieces.end(), newFaces.begin(), newFaces.end());
    }
    sortByTag(m_pieces.begin(), m_pieces.end());
    return ERR_SUCCESS;
  }

  // The edges between pieces, with the splitter's normal on those that lie on it.
  Err findCuts() {
    std::unordered_set<Face const*> const pieces(m_pieces.begin(), m_pieces.end());
    std::unordered_set<Edge const*> visited;
    for (Face* piece : m_pieces) {
      for (EdgeLoopIter it(piece); !it.isDone(); it.increment()) {
        Edge* const edge = it.data();
        Face const* const other = edge->getOtherFace(piece);
        bool const isSeam = other == piece;
        if (isSeam || !pieces.count(other) || !visited.insert(edge).second) continue;
        if (findNormalOnCut(edge)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Err findNormalOnCut(Edge* edge) {
    XYZ middle, faceNormal;
    EdgePnt pnt;
    if (edge->evalxyz(0.5, middle, nullptr, nullptr) || edge->evalUV(0.5, &pnt)) return ERR_FAILURE;
    edge->getFace(0)->evaluate(pnt[0], nullptr, nullptr, nullptr, faceNormal);
    for (Face const* splitterFace : m_splitterFaces) {
      PntWithinState state;
      UV uv;
      bool isOnFace;
      Err const err = splitterFace->pntxyzWithinFace(middle, m_tols, &state, /*pBndEdge=*/nullptr, /*bndParam=*/nullptr,
                                                     uv, &isOnFace);
      if (err == ERR_SINGULAR) continue;  // on the axis of a round one
      if (err) return ERR_FAILURE;
      if (!isOnFace) continue;
      XYZ normal;
      splitterFace->evaluate(uv, nullptr, nullptr, nullptr, normal);
      if (vecsAreParallel(normal, faceNormal)) continue;  // flush with the face, which it doesn't cut
      m_normalsOnCuts[edge] = normal;
      return ERR_SUCCESS;
    }
    m_edgesOffSplitter.push_back(edge);
    return ERR_SUCCESS;
  }

  // All merges take the coincidence test, though the pieces come from one face: it finds that their parameters can stay.
  // Projected anew, they would come whole turns apart.
  Err undoCutsOffSplitter() {
    std::unordered_set<Face const*> absorbed;
    for (Edge* edge : m_edgesOffSplitter) {
      Face *kept = edge->getFace(0), *other = edge->getFace(1);
      if (!edge->isActive() || !kept->isActive() || !other->isActive()) continue;
      if (other == m_faceToSplit) std::swap(kept, other);
      if (mergeFaces(kept, other, /*mergeWithoutSharedEdges=*/false, /*pRemovedEdgeTags=*/nullptr,
                     /*skipCoincidenceTest=*/false, &m_tols))
        return ERR_FAILURE;
      absorbed.insert(other);
    }
    m_pieces.erase(std::remove_if(m_pieces.begin(), m_pieces.end(), [&](Face* piece) { return absorbed.count(piece); }),
                   m_pieces.end());
    return ERR_SUCCESS;
  }

  // A closed splitter parts the face along all its cuts. One that went with those off the splitter, and not from a sliver
  // beside the boundary, joined two sides past a place that should have been cut.
  bool hasLostCut(Geometry const& splitter) const {
    double const tol = m_tols.getShortCurveTol();
    for (auto const& [edge, normal] : m_normalsOnCuts) {
      XYZ middle;
      if (edge->isActive() || edge->evalxyz(0.5, middle, nullptr, nullptr)) continue;
      for (Face const* piece : m_pieces) {
        UV uv;
        PntWithinState state;
        if (!piece->projectPntToSurf(middle, uv) && !piece->isPntWithinFace(uv, tol, &state) && state == PNT_INSIDE &&
            (m_options.splitterIsClosed || isEndOfSolid(splitter, *edge, *piece)))
          return true;
      }
    }
    return false;
  }

  // Not where a film ends, or where a solid only touches the face, as with a ridge. Beside the middle of the cut, as the top of a
  // round side may lie there.
  bool isEndOfSolid(Geometry const& splitter, Edge const& cut, Face const& piece) const {
    XYZ pnt, along, normal, across;
    UV uv;
    if (splitter.isGeometryOpen() || cut.evalxyz(0.25, pnt, along, nullptr) || piece.projectPntToSurf(pnt, uv))
      return false;
    piece.evaluate(uv, nullptr, nullptr, nullptr, normal);
    vecCross(normal, along, across);
    if (across.unit()) return false;
    // A solid may stand on a flat face. Beside a round one it is on the boundary where the two are only tangent.
    auto const isCovered = [&](XYZ const& place) {
      PntWithinState state;
      return !splitter.isPntWithin(place, &state) &&
             (state == PNT_INSIDE || (state == PNT_ON_BOUNDARY && piece.isPlanar()));
    };
    across = across * m_tols.getShortCurveTol();
    return isCovered(pnt - across) != isCovered(pnt + across);
  }

  Err joinPieces() const {
    for (Face* piece : m_pieces) {
      if (piece != m_faceToSplit && mergeFaces(m_faceToSplit, piece, /*mergeWithoutSharedEdges=*/true,
                                               /*pRemovedEdgeTags=*/nullptr, /*skipCoincidenceTest=*/false, &m_tols))
        return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // Sides

  Err classifyPieces() {
    for (Face const* piece : m_pieces) {
      Side side = SIDE_UNKNOWN;
      for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment()) {
        auto const cut = m_normalsOnCuts.find(it.data());
        if (cut == m_normalsOnCuts.end()) continue;
        Side sideAtCut;
        if (findSideAtCut(piece, cut->first, cut->second, &sideAtCut)) return ERR_FAILURE;
        if (side != SIDE_UNKNOWN && side != sideAtCut)
          return A_FAIL(ERR_FAILURE, 5, "Inconsistent face classification.");
        side = sideAtCut;
      }
      m_sides.push_back(side);
    }
    return ERR_SUCCESS;
  }

  static Err findSideAtCut(Face const* piece, Edge const* edge, XYZ const& splitterNormal, Side* side) {
    int const edgeSide = edge->getSide(piece);
    if (edgeSide < 0) return A_FAIL(ERR_FAILURE, 5, "Bad topology.");
    UV uv, dir;
    if (edge->evalUVAlongFaceLoop(0.5, edgeSide, uv, dir)) return ERR_FAILURE;
    Surface const* const surface = piece->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    XYZ tangent, normal, inward;
    if (surface->evaluateVec(uv, dir, tangent)) return ERR_FAILURE;
    piece->evaluate(uv, nullptr, nullptr, nullptr, normal);
    vecCross(normal, tangent, inward);
    if (inward.unit()) return A_FAIL(ERR_FAILURE, 5, "Cannot compute vector pointing into face.");
    double const height = vecDot(inward, splitterNormal);
    if (!(std::abs(height) > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Cannot classify face.");
    *side = height > 0 ? SIDE_IN_FRONT : SIDE_BEHIND;
    return ERR_SUCCESS;
  }

  Err mergePiecesBySide(Face* newFaces[2]) const {
    for (size_t i = 0; i < m_pieces.size(); ++i) {
      if (m_sides[i] == SIDE_UNKNOWN) return A_FAIL(ERR_FAILURE, 5, "Unclassified face.");
      Face*& kept = newFaces[m_sides[i] == SIDE_BEHIND ? 0 : 1];
      Face* other = m_pieces[i];
      if (!kept || other == m_faceToSplit) std::swap(kept, other);
      if (other && mergeFaces(kept, other, /*mergeWithoutSharedEdges=*/true, /*pRemovedEdgeTags=*/nullptr,
                              /*skipCoincidenceTest=*/false, &m_tols))
        return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Geometry& m_geom;
  TessEpsCntrl const m_tols;
  Face* const m_faceToSplit;
  SplitOptions const m_options;
  std::vector<Face const*> m_splitterFaces;
  std::vector<Face*> m_pieces;
  std::vector<Side> m_sides;  // of the pieces
  std::vector<Edge*> m_edgesOffSplitter;
  std::unordered_map<Edge const*, XYZ> m_normalsOnCuts;
};

// Spares faces that lie on one side of a splitter with a single, planar face.
class PlanarSplitter {
 public:
  PlanarSplitter(Geometry const& splitter, double vertexTol) : m_tol(2.25 * vertexTol) {
    if (splitter.getNumActiveFaces() != 1) return;
    Face const* const face = ConstActiveFaceIter(&splitter).data();
    if (!face->isPlanar()) return;
    face->evaluate(UV(0, 0), m_pnt, nullptr, nullptr, m_normal);
    m_isPlanar = true;
  }

  bool surelyMisses(Face const* face) const {
    Envelope envelope;
    if (!m_isPlanar || !face->isPlanar() || face->getEnvelope(&envelope)) return false;
    int numBefore = 0, numBehind = 0;
    for (int i = 0; i < 4; ++i) {
      UV uv;
      envelope.getCorner(i, uv);
      XYZ corner;
      face->evaluate(uv, corner);
      double const height = vecDot(corner - m_pnt, m_normal);
      if (height > m_tol) ++numBefore;
      if (height < -m_tol) ++numBehind;
    }
    return numBefore == 4 || numBehind == 4;
  }

 private:
  double m_tol;
  bool m_isPlanar = false;
  XYZ m_pnt, m_normal;
};

// The faces in the order in which they are split. ERR_BAD_ARGUMENTS when some of those asked for aren't there.
Err listFacesToSplit(Geometry* geom, crs::Set<Face*> const* requested, std::vector<Face*>* faces) {
  for (ActiveFaceIter it(geom); !it.isDone(); it.increment()) {
    if (!requested || requested->count(it.data())) faces->push_back(it.data());
  }
  if (requested && faces->size() != requested->size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "A face to split is null or not an active face of the geometry to split.");
  sortByTag(faces->begin(), faces->end());
  return ERR_SUCCESS;
}

}

Err splitFacesWithGeom(Geometry* pGeomToSplit, Geometry const* pGeomSplitter, crs::Set<Face*> const* pFacesToSplit,
                       crs::Map<Face*, Face*>* pNewFaceMap, bool copyTagOnEdgeSplit, bool mergeBySide,
                       bool splitSelfTouchingLoops, crs::Set<Face*>* pFacesInFront, bool splitterIsClosed) {
  if (pNewFaceMap) pNewFaceMap->clear();
  if (pFacesInFront) pFacesInFront->clear();
  if (!pGeomToSplit || !pGeomSplitter || (pNewFaceMap && !mergeBySide))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for splitFacesWithGeom.");
  std::vector<Face*> facesToSplit;
  if (Err const err = listFacesToSplit(pGeomToSplit, pFacesToSplit, &facesToSplit)) return err;

  PlanarSplitter const planarSplitter(*pGeomSplitter, pGeomToSplit->getVertexTol());
  SplitOptions const options = {copyTagOnEdgeSplit, mergeBySide, splitSelfTouchingLoops, splitterIsClosed};
  bool didSplit = false;
  for (Face* face : facesToSplit) {
    if (planarSplitter.surelyMisses(face)) continue;
    Face* newFaces[2] = {nullptr, nullptr};
    Err const err = SplitterOfOneFace(*pGeomToSplit, face, options).split(*pGeomSplitter, newFaces);
    if (err == ERR_NOT_APPLICABLE) continue;
    if (err) return err;
    didSplit = true;
    if (!mergeBySide) continue;

    if (!newFaces[0]) return A_FAIL(ERR_FAILURE, 5, "splitOneFaceWithGeom_QandD goofed: newFaces[0] is null.");
    if (newFaces[0] != face) {
      if (newFaces[1] != face) {
        return A_FAIL(ERR_FAILURE, 5,
                      "splitOneFaceWithGeom_QandD goofed: neither newFaces[0] nor newFaces[1] is equal to "
                      "pFaceToSplit.");
      }
      A_WARN(5,
             "splitOneFaceWithGeom_QandD was probably called for an ambiguous split; swapping newFaces[0] and "
             "newFaces[1] and proceeding.");
      std::swap(newFaces[0], newFaces[1]);
      if (pFacesInFront) pFacesInFront->insert(face);
    }
    if (pNewFaceMap && newFaces[1]) (*pNewFaceMap)[face] = newFaces[1];
  }
  return didSplit ? ERR_SUCCESS : ERR_NOT_APPLICABLE;
}
