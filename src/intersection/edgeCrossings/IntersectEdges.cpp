#include "intersection/edgeCrossings/IntersectEdges.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/IntersectEdgesOld.h"
#include "intersection/edgeCrossings/RefineEdgeIntersection.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// The first faces of the two edges whose surfaces coincide with a known map between their parameters.
Err findCoincidentFaces(Edge const* edge1, Edge const* edge2, Face const** face1, Face const** face2, TrfUV* trf) {
  for (int i : {0, 1}) {
    *face1 = edge1->getFace(i);
    if (!*face1) continue;
    Surface const* const surface1 = (*face1)->getSurface();
    if (!surface1) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
    for (int j : {0, 1}) {
      *face2 = edge2->getFace(j);
      if (!*face2) continue;
      Surface const* const surface2 = (*face2)->getSurface();
      if (!surface2) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
      bool hasTrf = false;
      TrfUV candidate;
      if (surfacesAreCoincident(surface1, surface2, /*pTrf=*/nullptr, &hasTrf, &candidate) && hasTrf) {
        *trf = candidate;
        return ERR_SUCCESS;
      }
    }
  }
  return ERR_FAILURE;
}

}

Err getSharedFace(Edge const* edge1, Edge const* edge2, int* side1, int* side2, TrfUV* trf) {
  if (trf) trf->identity();
  if (!edge1 || !edge2 || !side1 || !side2 || !trf)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getSharedFace.");
  *side1 = *side2 = -1;
  Face const *face1 = edge1->commonFace(edge2), *face2 = face1;
  if (!face1 && findCoincidentFaces(edge1, edge2, &face1, &face2, trf)) return ERR_FAILURE;
  *side1 = edge1->getSide(face1);
  *side2 = edge2->getSide(face2);
  return ERR_SUCCESS;
}

namespace {

// The periods of a face's parameters, 0 for one that isn't cyclic.
struct Periods {
  double values[2] = {0, 0};

  explicit Periods(Face const& face) {
    for (int i : {0, 1})
      if (!face.isParamCyclic(i, &values[i])) values[i] = 0;
  }
};

// Which copies of one interval, each moved by a number of periods, reach another one. None: last < first.
struct ReachingCopies {
  static constexpr double FARTHEST_COPY = 1e9, MOST_COPIES = 1000;
  double first = 0, last = 0;

  ReachingCopies() = default;
  ReachingCopies(double lo, double hi, double loOfCopied, double hiOfCopied, double period) {
    double const lowest = std::ceil((lo - hiOfCopied) / period), highest = std::floor((hi - loOfCopied) / period);
    // No edge goes round so far, nor so often between two stored points: the test of the copy itself will tell.
    if (!(std::abs(lowest) < FARTHEST_COPY && highest - lowest < MOST_COPIES)) return;
    first = lowest;
    last = highest;
  }
  static ReachingCopies none() {
    ReachingCopies copies;
    copies.last = -1;
    return copies;
  }
  bool isEmpty() const { return last < first; }
};

bool envelopesIntersect(Envelope const& a, Envelope const& b, Periods const& periods) {
  for (int i : {0, 1}) {
    double const period = periods.values[i];
    bool const isApart = period > 0 ? ReachingCopies(a[0][i], a[1][i], b[0][i], b[1][i], period).isEmpty()
                                    : a[0][i] > b[1][i] || b[0][i] > a[1][i];
    if (isApart) return false;
  }
  return true;
}

// Whether the boxes that are kept from earlier calls rule out that the edges meet.
bool cachesAreApart(Edge const* edge1, Edge const* edge2, EdgeDataCache const& cache1, EdgeDataCache const& cache2) {
  for (int i : {0, 1}) {
    Face const* const face = cache1.m_envelopeFaces[i];
    // A face that neither edge has may be gone by now.
    if (!face || (edge1->getSide(face) < 0 && edge2->getSide(face) < 0)) continue;
    for (int j : {0, 1}) {
      Envelope const &envelope1 = cache1.m_uvEnvelopes[i], &envelope2 = cache2.m_uvEnvelopes[j];
      if (cache2.m_envelopeFaces[j] != face || !envelope1.isSet() || !envelope2.isSet()) continue;
      if (!envelopesIntersect(envelope1, envelope2, Periods(*face))) return true;
    }
  }
  return false;
}

// The two edges in the parameter plane of one face, that of edge 2. An edge from another face comes as a copy.
class EdgesOnFace {
 public:
  Err init(Edge const* edge1, Edge const* edge2) {
    m_edges[0] = edge1;
    m_edges[1] = edge2;
    if (getSharedFace(edge1, edge2, &m_sides[0], &m_sides[1], &m_toFace1))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input edges to intersectEdges do not share a face.");
    if (!getFace(0)->getSurface() || !getFace(1)->getSurface())
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "getSharedFace goofed or a face has no surface.");
    return m_toFace1.isIdentity() ? ERR_SUCCESS : carryEdge1();
  }

  Edge const& getEdge(int i) const { return *m_edges[i]; }
  int getSide(int i) const { return m_sides[i]; }
  Face* getFace(int i) const { return m_edges[i]->getFace(m_sides[i]); }

  // From the copy of edge 1 to the edge itself.
  void returnToFace1(EdgePnt* pnt) const {
    if (m_carriedEdge) (void)m_toFace1.transformPoint((*pnt)[m_sides[0]]);
  }

 private:
  Err carryEdge1() {
    TrfUV toFace2 = m_toFace1;
    if (toFace2.invert()) return A_FAIL(ERR_FAILURE, 5, "Cannot invert uv transform in intersectEdges.");
    if (!(std::abs(toFace2.determinant()) > DOUBLE_EPS))
      return A_FAIL(ERR_FAILURE, 5, "Singular uv transform for intersectEdges.");

    // Seen from its face, the edge has to run as before.
    Face* target = getFace(1);
    bool const isMirrored = toFace2.determinant() < 0;
    if ((getFace(0)->isNormalFlipped() != target->isNormalFlipped()) != isMirrored) {
      Owner<Surface> surface = target->getSurface()->copy(/*copyEnvelope=*/true);
      if (!surface) return A_FAIL(ERR_FAILURE, 5, "Cannot copy surface.");
      m_ownFace.reset(new Face(/*hist=*/nullptr, surface.release(), /*geom=*/nullptr, !target->isNormalFlipped()));
      target = m_ownFace.get();
    }

    Edge const& edge = *m_edges[0];
    Face* faces[2] = {edge.getFace(0), edge.getFace(1)};
    faces[m_sides[0]] = target;
    m_carriedEdge.reset(
        new Edge(/*geom=*/nullptr, /*hist=*/nullptr, faces[0], faces[1], edge.isFlipped(), edge.is3DArc()));
    Arr<EdgePnt> pnts;
    edge.getEdgePnts(&pnts);
    m_carriedEdge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    if (m_carriedEdge->transformEdgePnts(m_sides[0], toFace2))
      return A_FAIL(ERR_FAILURE, 5, "Cannot transform EdgePnts of temporary edge.");
    m_carriedEdge->set3DArc(edge.is3DArc());  // new points clear it
    m_edges[0] = m_carriedEdge.get();
    return ERR_SUCCESS;
  }

  Edge const* m_edges[2] = {nullptr, nullptr};
  int m_sides[2] = {-1, -1};
  TrfUV m_toFace1;  // from the parameters of edge 2's face to those of edge 1's own
  Owner<Face> m_ownFace;
  Owner<Edge> m_carriedEdge;
};

// Finds where the stored runs of the edges meet in the parameter plane, and refines each place.
class CrossingFinder {
 public:
  CrossingFinder(EdgesOnFace const& edges, TessEpsCntrl const& tols)
      : m_edges(edges),
        m_tols(tols),
        m_vertexEps(tols.getVertexEps()),
        m_runTol(2 * tols.getTessTol() + m_vertexEps),
        m_periods(*edges.getFace(0)),
        m_numPnts{edges.getEdge(0).numPnts(), edges.getEdge(1).numPnts()} {}

  struct Crossing {
    double params[2];
    EdgePnt pnts[2];
  };

  Err find(Arr<Crossing>* crossings) {
    EdgePnt middle;
    (void)m_edges.getEdge(0).evalUV(0.5, &middle);
    if (computeFundamentalForms(m_edges.getFace(0)->getSurface(), middle[m_edges.getSide(0)], m_metric, nullptr))
      return ERR_FAILURE;
    if (m_numPnts[0] < 2 || m_numPnts[1] < 2)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "An edge has less than two EdgePnts.");
    setMargins();
    if (m_numPnts[0] + m_numPnts[1] > 2 * Stretch::MAX_CHORDS) return findByStretches(crossings);
    for (int i = 1; i < m_numPnts[0]; ++i)
      for (int j = 1; j < m_numPnts[1]; ++j)
        if (intersectChords(i, j, crossings)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  // How far the stored runs may be from each other where the edges meet.
  double getRunTol() const { return m_runTol; }
  double const (*getMetric() const)[2] { return m_metric; }

 private:
  void setMargins() {
    double scale = 0, largest = 0;
    bool const hasScale = !getMinMaxSurfScaleAtPoint(m_metric, &scale, &largest) && scale >= DOUBLE_EPS;
    // Twice as far as the tolerance goes: no rounding may part chords that meet.
    if (hasScale && scale > 1e-6 * largest) m_reach = 2 * m_runTol / scale + DOUBLE_EPS;
    if (!(m_periods.values[0] > 0) && !(m_periods.values[1] > 0)) return;
    if (!hasScale) scale = A_FAIL(1.0, 5, "Cannot obtain minimum scale factor; using a unit scale factor.");
    for (int i : {0, 1}) m_margins[i] = std::min(m_runTol / scale + DOUBLE_EPS, m_periods.values[i]);
  }

  UV getPnt(int edge, int i) const { return m_edges.getEdge(edge).getPnt(i)[m_edges.getSide(edge)]; }

  // Some successive chords. Where their box is apart from that of others, so are they all.
  struct Stretch {
    static constexpr int MAX_CHORDS = 16;
    int m_first, m_last;
    UV m_box[2];
  };

  // Finds the same crossings in the same order.
  Err findByStretches(Arr<Crossing>* crossings) {
    std::vector<Stretch> const stretches[2] = {divideRun(0), divideRun(1)};
    std::vector<Stretch const*> near;
    for (Stretch const& a : stretches[0]) {
      near.clear();
      for (Stretch const& b : stretches[1])
        if (!findSheets(a.m_box, b.m_box, 0).isEmpty() && !findSheets(a.m_box, b.m_box, 1).isEmpty())
          near.push_back(&b);
      for (int i = a.m_first; i <= a.m_last; ++i)
        for (Stretch const* b : near)
          for (int j = b->m_first; j <= b->m_last; ++j)
            if (intersectChords(i, j, crossings)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  std::vector<Stretch> divideRun(int edge) const {
    std::vector<Stretch> stretches;
    stretches.reserve((m_numPnts[edge] + Stretch::MAX_CHORDS - 2) / Stretch::MAX_CHORDS);
    for (int first = 1; first < m_numPnts[edge]; first += Stretch::MAX_CHORDS) {
      UV const start = getPnt(edge, first - 1);
      Stretch stretch{first, std::min(first + Stretch::MAX_CHORDS, m_numPnts[edge]) - 1, {start, start}};
      for (int i = stretch.m_first; i <= stretch.m_last; ++i) {
        UV const pnt = getPnt(edge, i);
        for (int k : {0, 1}) {
          stretch.m_box[0][k] = std::min(stretch.m_box[0][k], pnt[k]);
          stretch.m_box[1][k] = std::max(stretch.m_box[1][k], pnt[k]);
        }
      }
      stretches.push_back(stretch);
    }
    return stretches;
  }

  // Chord i leads from stored point i - 1 to point i. On a periodic face that of edge 2 is tried on all sheets that the
  // other one reaches.
  Err intersectChords(int i, int j, Arr<Crossing>* crossings) {
    UV const a[2] = {getPnt(0, i - 1), getPnt(0, i)}, b[2] = {getPnt(1, j - 1), getPnt(1, j)};
    ReachingCopies const sheets[2] = {findSheets(a, b, 0), findSheets(a, b, 1)};
    for (double ku = sheets[0].first; ku <= sheets[0].last; ++ku) {
      for (double kv = sheets[1].first; kv <= sheets[1].last; ++kv) {
        UV const shift(ku * m_periods.values[0], kv * m_periods.values[1]);
        double ta = 0, tb = 0, overlap[4];
        switch (boundLinesIntersect2d(a[0], a[1], b[0] + shift, b[1] + shift, m_runTol, m_metric, &ta, &tb, overlap)) {
          case CIT_NONE:
            continue;
          case CIT_FAILURE:
            return ERR_FAILURE;
          case CIT_OVERLAP:
            ta = (overlap[0] + overlap[1]) / 2;
            tb = (overlap[2] + overlap[3]) / 2;
            break;
          case CIT_POINT:
            break;
        }
        if (addCrossing((i - 1 + ta) / (m_numPnts[0] - 1), (j - 1 + tb) / (m_numPnts[1] - 1), crossings))
          return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  ReachingCopies findSheets(UV const* a, UV const* b, int idx) const {
    double const period = m_periods.values[idx], margin = m_margins[idx];
    auto const [loA, hiA] = std::minmax(a[0][idx], a[1][idx]);
    auto const [loB, hiB] = std::minmax(b[0][idx], b[1][idx]);
    if (!(period > 0)) return loA - hiB > m_reach || loB - hiA > m_reach ? ReachingCopies::none() : ReachingCopies();
    return {loA - margin, hiA + margin, loB - margin, hiB + margin, period};
  }

  // Does nothing for a place that proves to be none or is known already.
  Err addCrossing(double param1, double param2, Arr<Crossing>* crossings) {
    Crossing crossing{{param1, param2}, {}};
    for (int i : {0, 1}) (void)m_edges.getEdge(i).evalUV(crossing.params[i], &crossing.pnts[i]);
    bool isCrossing = false;
    if (refine(&crossing, &isCrossing)) return ERR_FAILURE;
    if ((!isCrossing || isBeyondEnd(crossing, 0) || isBeyondEnd(crossing, 1)) &&
        !takeCommonEnd(param1, param2, &crossing))
      return ERR_SUCCESS;

    XYZ places[2];
    if (evalPlaces(crossing.params, places)) return ERR_FAILURE;
    double const gap = vecDist(places[0], places[1]);
    // Beside a pole the refinement may end where the surfaces meet beyond it, off the edges.
    if (gap > m_runTol) return ERR_SUCCESS;
    // Along an arc that a line nearly touches, the refinement slides away from where both end.
    if (gap > m_vertexEps && takeCommonEnd(param1, param2, &crossing) && evalPlaces(crossing.params, places))
      return ERR_FAILURE;
    for (XYZ const& known : m_places)
      if (vecDist(known, places[0]) <= m_vertexEps) return ERR_SUCCESS;
    m_places.append(places[0]);
    crossings->append(crossing);
    return ERR_SUCCESS;
  }

  // Where the refinement fails, the place on the stored runs will do if the edges meet there.
  Err refine(Crossing* crossing, bool* isCrossing) const {
    Edge const &edge1 = m_edges.getEdge(0), &edge2 = m_edges.getEdge(1);
    Crossing refined = *crossing;
    *isCrossing = true;
    if (!refinedEdgeIntersection(&edge1, &edge2, m_edges.getSide(0), m_edges.getSide(1), &refined.params[0],
                                 &refined.params[1], &refined.pnts[0], &refined.pnts[1], m_tols)) {
      *crossing = refined;
      if (dbgAssent() && !facesAgreeOnCrossing(&edge1, refined.pnts[0], &edge2, refined.pnts[1], m_vertexEps))
        A_WARN(8, "Output of refineEdgeIntersection is not valid.");
      return ERR_SUCCESS;
    }
    XYZ places[2];
    if (evalPlaces(crossing->params, places)) return ERR_FAILURE;
    *isCrossing = vecDist(places[0], places[1]) <= m_vertexEps;
    return ERR_SUCCESS;
  }

  Err evalPlaces(double const (&params)[2], XYZ (&places)[2]) const {
    for (int i : {0, 1})
      if (m_edges.getEdge(i).evalxyz(params[i], places[i], nullptr, nullptr)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  // Where an edge goes on as the other one ended, every place nearby looks like a crossing, and the refinement may leave both.
  bool takeCommonEnd(double param1, double param2, Crossing* crossing) const {
    double const params[2] = {param1, param2};
    Crossing end;
    XYZ places[2], ends[2];
    for (int i : {0, 1}) {
      end.params[i] = params[i] < 0.5 ? 0 : 1;
      if (m_edges.getEdge(i).evalUV(end.params[i], &end.pnts[i])) return false;
    }
    if (evalPlaces(params, places) || evalPlaces(end.params, ends) || vecDist(places[0], ends[0]) > m_runTol ||
        vecDist(places[1], ends[1]) > m_runTol || vecDist(ends[0], ends[1]) > m_vertexEps)
      return false;
    *crossing = end;
    return true;
  }

  bool isBeyondEnd(Crossing const& crossing, int i) const {
    double const param = crossing.params[i];
    if (param >= -DOUBLE_EPS && param <= 1.000000001) return false;
    return isEndpointOfEdge(crossing.pnts[i], &m_edges.getEdge(i), m_vertexEps, m_edges.getSide(i)) == NOT_AN_ENDPOINT;
  }

  EdgesOnFace const& m_edges;
  TessEpsCntrl const& m_tols;
  double m_vertexEps, m_runTol;
  Periods m_periods;
  int m_numPnts[2];
  double m_metric[2][2];                                     // of the surface, at the middle of edge 1
  double m_margins[2] = {0, 0};                              // of the chords, in each cyclic parameter
  double m_reach = std::numeric_limits<double>::infinity();  // chords that are farther apart in a parameter don't meet
  Arr<XYZ> m_places;                                         // of the crossings so far
};

// Keeps the edge's box on the face, unless it is there.
void fillSlot(EdgeDataCache* cache, int slot, Face const* face, EdgesOnFace const& edges, int i, double margin,
              double const (*metric)[2]) {
  if (cache->m_envelopeFaces[slot] == face && cache->m_uvEnvelopes[slot].isSet()) return;
  cache->resetEdgeDataCacheSlot(slot);
  if (edges.getEdge(i).calculateEnvelope(edges.getSide(i), &cache->m_uvEnvelopes[slot])) return;
  cache->m_envelopeFaces[slot] = face;
  cache->padEdgeDataCacheEnvelope(slot, margin, metric);
}

}

Err intersectEdges(Edge const* edge1, Edge const* edge2, TessEpsCntrl const& tols, Arr<ConstEdgeIntPnt>* crossings,
                   Arr<EdgeOverlap>* overlaps, bool oldRules, EdgeDataCache* cache1, EdgeDataCache* cache2) {
  if (oldRules) return intersectEdgesOld(edge1, edge2, tols, crossings, overlaps);
  if (crossings) crossings->clear();
  if (overlaps) overlaps->clear();
  if (!edge1 || !edge2 || !crossings) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectEdges.");
  if (cache1 && cache2 && cachesAreApart(edge1, edge2, *cache1, *cache2)) return ERR_SUCCESS;

  Arr<EdgeOverlap> ownOverlaps;
  if (!overlaps) overlaps = &ownOverlaps;
  if (findEdgeOverlaps(edge1, edge2, tols.getVertexEps(), overlaps, /*trf=*/nullptr, cache1, cache2))
    return ERR_FAILURE;
  if (!overlaps->empty()) return ERR_SUCCESS;

  EdgesOnFace edges;
  if (Err err = edges.init(edge1, edge2)) return err;
  CrossingFinder finder(edges, tols);
  Arr<CrossingFinder::Crossing> found;
  Err const err = finder.find(&found);
  for (CrossingFinder::Crossing& crossing : found) {
    edges.returnToFace1(&crossing.pnts[0]);
    crossings->append({{{edge1, crossing.params[0], crossing.pnts[0]}, {edge2, crossing.params[1], crossing.pnts[1]}}});
  }
  if (err) return err;

  // Both boxes are kept in the parameters of edge 2's face, so that they can be compared.
  Face const* const face = edges.getFace(1);
  if (cache1) {
    bool const isFirstSlotFree = !cache1->m_envelopeFaces[0] || cache1->m_envelopeFaces[0] == face;
    fillSlot(cache1, isFirstSlotFree ? 0 : 1, face, edges, 0, finder.getRunTol(), finder.getMetric());
  }
  if (cache2) fillSlot(cache2, edges.getSide(1), face, edges, 1, finder.getRunTol(), finder.getMetric());
  return ERR_SUCCESS;
}
