/*
 * Looks for one covering face per face: the two must coincide and look opposite ways, and then the
 * edges of the face are tested against the cover. Stored points of an edge come first; if both
 * faces have the same parameters, the edge is also cut where it crosses the cover's boundary, and
 * the middle of each piece is tested. The data that the crossings need is kept per edge in a map
 * shared by all pairs of a call.
 */
#include "faceops/queries/FacesAreCovered.h"

#include <algorithm>

#include "faceops/queries/FaceCoincidence.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

using EdgeCaches = crs::Map<Edge const*, EdgeDataCache>;

// A test that fails counts as outside. A point on the boundary counts as inside, so a face that
// shares edges with its cover can pass.
bool liesIn(Face const* face, XYZ const& pnt) {
  PntWithinState state = PNT_OUTSIDE;
  return !face->pntxyzWithinFace(pnt, TessEpsCntrl(), &state) && state != PNT_OUTSIDE;
}

class CoverTest {
 public:
  CoverTest(Face const* face, Face const* cover, EdgeCaches& caches) : m_face(face), m_cover(cover), m_caches(caches) {}

  bool covers(FacesAreCoveredOptions const& options) {
    bool lookTheSameWay = false, hasMap = false;
    TrfUV map;
    if (!facesAreCoincident(m_face, m_cover, &lookTheSameWay, &hasMap, &map) || lookTheSameWay) return false;
    if (options.getHandleInnerHole() && hasHoleInFace()) return false;
    bool const sameParameters = hasMap && map.isIdentity();
    for (ConstEdgeLoopIter it(m_face); !it.isDone(); it.increment()) {
      if (!it.data()->isKindOf(Edge::s_GetARunTimeClass())) return false;
      if (!samplesLieInCover(it.data())) return false;
      if (sameParameters && !stretchesLieInCover(it.data())) return false;
    }
    return true;
  }

 private:
  bool hasHoleInFace() const {
    Arr<EdgeLoop const*> outer, holes;
    m_cover->getOuterLoops(&outer, &holes);
    // One point stands for the whole hole. It must lie strictly inside the face, so a hole that
    // starts on the face's boundary doesn't count; a failed evaluation or test does, and the cover
    // is refused.
    return std::any_of(holes.begin(), holes.end(), [this](EdgeLoop const* hole) {
      XYZ pnt;
      PntWithinState state = PNT_OUTSIDE;
      return hole->first()->getEdgePntXyz(0, pnt) || m_face->pntxyzWithinFace(pnt, TessEpsCntrl(), &state) ||
             state == PNT_INSIDE;
    });
  }

  // Both ends, and up to two stored points between them.
  bool samplesLieInCover(Edge const* edge) const {
    constexpr int NUM_SAMPLES = 4;
    int const numPnts = edge->numPnts(), last = numPnts - 1;
    for (int i = 0; i < std::min(NUM_SAMPLES, numPnts); ++i) {
      bool const isLast = i == NUM_SAMPLES - 1 || i == last;
      // Of 10 points this takes 0, 2, 5 and 9. Of 3 points, i = 1 gives 3 / 4 = 0, which was
      // tested already and is skipped below.
      int const pntIdx = isLast ? last : i * numPnts / NUM_SAMPLES;
      if (i > 0 && !isLast && (pntIdx < 1 || pntIdx >= last)) continue;
      XYZ pnt;
      if (edge->getEdgePntXyz(pntIdx, pnt) || !liesIn(m_cover, pnt)) return false;
    }
    return true;
  }

  // The middle of each stretch into which the boundary of the cover divides the edge.
  bool stretchesLieInCover(Edge const* edge) {
    Arr<double> params;
    Arr<ConstEdgeIntPnt> crossings;
    for (ConstEdgeLoopIter it(m_cover); !it.isDone(); it.increment()) {
      if (intersectEdges(edge, it.data(), TessEpsCntrl(), &crossings, /*overlaps=*/nullptr, /*oldRules=*/false,
                         &m_caches[edge], &m_caches[it.data()])) {
        return false;
      }
      for (ConstEdgeIntPnt const& crossing : crossings) params.append(crossing.m_pnts[0].m_edgeParam);
    }
    // Without crossings the edge doesn't change sides, and the samples have settled on which one
    // it lies.
    if (params.empty()) return true;
    std::sort(params.begin(), params.end());
    params.append(1);
    double start = 0;
    // Crossings at 0.25 and 0.5 give the middles 0.125, 0.375 and 0.75. A crossing at either end
    // of the edge makes a stretch of no length there, which the check on the middle skips.
    for (double const end : params) {
      double const middle = (start + end) / 2;
      start = end;
      if (middle < DOUBLE_EPS || middle > 1 - DOUBLE_EPS) continue;
      XYZ pnt;
      if (edge->evalxyz(middle, pnt, nullptr, nullptr) || !liesIn(m_cover, pnt)) return false;
    }
    return true;
  }

  Face const* const m_face;
  Face const* const m_cover;
  EdgeCaches& m_caches;
};

}

bool facesAreCovered(Arr<Face const*> const& faces, Arr<Face const*> const& coveringFaces, EdgeCaches* cache,
                     FacesAreCoveredOptions const& options) {
  EdgeCaches ownCache;
  if (!cache) cache = &ownCache;
  return std::all_of(faces.begin(), faces.end(), [&](Face const* face) {
    // No faces at all count as covered; a face without candidates doesn't. Null covers are passed
    // over.
    return std::any_of(coveringFaces.begin(), coveringFaces.end(),
                       [&](Face const* cover) { return cover && CoverTest(face, cover, *cache).covers(options); });
  });
}

bool facesAreCoveredByGeom(Arr<Face const*> const& faces, Geometry const* geom, FacesAreCoveredOptions const& options) {
  Arr<Face const*> coveringFaces;
  for (ConstActiveFaceIter it(geom); !it.isDone(); it.increment()) coveringFaces.append(it.data());
  return facesAreCovered(faces, coveringFaces, /*cache=*/nullptr, options);
}
