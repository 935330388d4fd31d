/*
 * Brings the ends of edges that meet at one vertex to the same place on the faces around it. If
 * the ends lie too far apart, refine looks for one space point on three or more faces and shifts
 * them there in surface parameters. Another way, splitEdges averages the parameters face by face
 * and then gives an edge between two faces a twin, so that each face has its own. Both read the
 * lists that addEdge fills and move ends through tweakEdgeEnd.
 */
#include "intersection/edgeEditing/TempImportVertex.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceRefinement.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

void TempImportVertex::addEdge(Edge* edge, int end, TempImportVertex* other) {
  m_edges.append(edge);
  m_ends.append(end);
  m_otherVertices.append(other);
}

// The ends of edges on their faces

namespace {

struct EdgeEnd {
  Edge* m_edge;
  int m_end;
  int m_side;
  Face* m_face;

  UV getUV() const { return (m_end ? m_edge->getPnt(m_edge->numPnts() - 1) : m_edge->getPnt(0))[m_side]; }
  XYZ evaluate(UV const& uv, double (*d1)[3] = nullptr) const {
    XYZ pnt;
    m_face->evaluate(uv, pnt, d1);
    return pnt;
  }
};

}

static std::vector<EdgeEnd> getEnds(Arr<Edge*> const& edges, Arr<int> const& ends) {
  std::vector<EdgeEnd> out;
  for (int i = 0; i < edges.size(); ++i)
    for (int side : {0, 1})
      if (Face* const face = edges[i]->getFace(side)) out.push_back({edges[i], ends[i], side, face});
  return out;
}

// By type of surface, then by tag.
static std::vector<Face*> getDistinctFaces(std::vector<EdgeEnd> const& ends) {
  std::vector<Face*> faces;
  for (EdgeEnd const& end : ends)
    if (std::find(faces.begin(), faces.end(), end.m_face) == faces.end()) faces.push_back(end.m_face);
  // The order decides which three faces the search starts with, so it goes by the faces
  // themselves. Only ties keep the order in which the edges were added.
  std::stable_sort(faces.begin(), faces.end(), [](Face const* a, Face const* b) {
    return std::make_tuple(a->surfaceType(), a->getTag()) < std::make_tuple(b->surfaceType(), b->getTag());
  });
  return faces;
}

// The same point of the face, on the sheet of another one.
static UV moveToSheetOf(Face const* face, UV uv, UV const& other) {
  for (int i : {0, 1}) {
    double period;
    if (face && face->isParamCyclic(i, &period)) uv[i] = putInRange(uv[i], other[i], period);
  }
  return uv;
}

// The end moves fully and the next points by less and less, so that the edge stays smooth on the face.
void TempImportVertex::tweakEdgeEnd(Edge* edge, int side, double const* uv, int end) {
  int const numPnts = edge->numPnts(), last = numPnts - 1;
  auto const getUV = [&](int k) { return edge->getPnt(end ? last - k : k)[side]; };
  // The weights fall evenly from 1 at the end. With 31 points 10 of them move, by 1, 0.9 and so on
  // down to 0.1 of the shift; with 5 points 4 move, by 1, 0.75, 0.5 and 0.25. The count never
  // exceeds last, so the far end keeps its place.
  int const numMoved = last > 12 ? numPnts / 3 : std::min(last, 4);
  if (numMoved < 1) return;
  // The target is first brought to the sheet on which the edge end lies now. Without this, a
  // target across the seam would drag the points over a whole period.
  UV const shift = moveToSheetOf(edge->getFace(side), uv, getUV(0)) - UV(getUV(0));
  for (int k = 0; k < numMoved; ++k) {
    double* const moved = getUV(k);
    for (int i : {0, 1}) moved[i] += shift[i] * (1 - double(k) / numMoved);
  }
}

// Finding the common point

namespace {

constexpr int MAX_MINIMIZED_FACES = 64, MAX_ITERATIONS = 1000;

XYZ getAverage(std::vector<XYZ> const& pnts) {
  XYZ sum;
  for (XYZ const& pnt : pnts) sum = sum + pnt;
  return sum * (1.0 / pnts.size());
}

double getMaxDistance(std::vector<XYZ> const& pnts, XYZ const& from) {
  double dist = 0;
  for (XYZ const& pnt : pnts) dist = std::max(dist, vecDist(pnt, from));
  return dist;
}

// A face with the parameters where the search starts and those it has reached. Point, derivatives
// and normal belong to m_start and aren't renewed when m_uv moves.
struct FaceAtVertex {
  Face* m_face;
  UV m_start, m_uv;
  XYZ m_pnt, m_d1[2], m_normal;
  bool m_isSolved = true;

  FaceAtVertex(Face* face, UV const& uv) : m_face(face), m_start(uv), m_uv(uv) {
    double d1[2][3];
    face->evaluate(uv, m_pnt, d1, nullptr, m_normal);
    for (int i : {0, 1}) m_d1[i] = d1[i];
  }
};

// Where the faces around a vertex meet.
class CommonPntFinder {
 public:
  CommonPntFinder(std::vector<EdgeEnd> const& ends, std::vector<Face*> const& faces, XYZ const& average, double spread,
                  double tol)
      : m_ends(ends), m_average(average), m_spread(spread), m_tol(tol) {
    for (Face* face : faces) {
      auto const isOnFace = [&](EdgeEnd const& end) { return end.m_face == face; };
      m_faces.emplace_back(face, std::find_if(ends.begin(), ends.end(), isOnFace)->getUV());
    }
  }

  Err find() {
    // Needs three faces. If their normals lie nearly in one plane, as with three walls through one
    // line, they fix no single point.
    if (std::abs(vecVolume(m_faces[0].m_normal, m_faces[1].m_normal, m_faces[2].m_normal)) <= DOUBLE_EPS) {
      return ERR_BAD_ARGUMENTS;
    }
    size_t numSolved = 3;
    // A nonzero answer means that the first three surfaces couldn't be intersected directly. The
    // minimizer then takes up to 64 faces at once, which makes 128 unknowns.
    if (intersectThreeSurfsLoc(getSurface(0), getSurface(1), getSurface(2), m_faces[0].m_uv, m_faces[1].m_uv,
                               m_faces[2].m_uv)) {
      numSolved = std::min<size_t>(m_faces.size(), MAX_MINIMIZED_FACES);
      if (Err err = minimizeSpread(numSolved)) return err;
    }

    std::vector<XYZ> pnts;
    for (size_t i = 0; i < numSolved; ++i)
      if (!addPntsOf(m_faces[i], pnts)) return ERR_FAILURE;
    XYZ const common = getAverage(pnts);
    if (isTooFar(common)) return ERR_FAILURE;
    // The faces that had no part in the solution get the common point projected onto them. One
    // that lies 0.1 of the tolerance or more away is marked unsolved: it adds no points, and
    // refine doesn't move its ends.
    for (size_t i = numSolved; i < m_faces.size(); ++i) {
      FaceAtVertex& face = m_faces[i];
      double dist;
      Err const err = getSurface(i)->projectPntToSurfwGuess(common, face.m_uv, &dist, face.m_start);
      face.m_isSolved = (!err || err == ERR_SINGULAR) && dist < 0.1 * m_tol;
      if (face.m_isSolved && !addPntsOf(face, pnts)) return ERR_FAILURE;
    }
    // The projected points shift the average, so its distance is tested again.
    XYZ const result = getAverage(pnts);
    return isTooFar(result) || getMaxDistance(pnts, result) > 0.3 * m_tol ? ERR_FAILURE : ERR_SUCCESS;
  }

  std::vector<FaceAtVertex> const& getFaces() const { return m_faces; }

 private:
  Surface const* getSurface(size_t i) const { return m_faces[i].m_face->getSurface(); }
  bool isTooFar(XYZ const& pnt) const { return vecDist(pnt, m_average) > 10 * m_spread; }

  // One for each edge end on the surface. False: they moved too far along it.
  bool addPntsOf(FaceAtVertex const& face, std::vector<XYZ>& pnts) const {
    for (EdgeEnd const& end : m_ends) {
      // Faces can share a surface, so ends are matched by surface. A surface with four ends counts
      // four times in the average.
      if (end.m_face->getSurface() != face.m_face->getSurface()) continue;
      double d1[2][3];
      pnts.push_back(end.evaluate(face.m_uv, d1));
      // Parameter change times speed estimates the way travelled. With a spread of 0.01, a move of
      // 0.06 at speed 2 gives 0.12, which is more than 0.1 and fails.
      for (int i : {0, 1})
        if (vecLength(d1[i]) * std::abs(face.m_uv[i] - face.m_start[i]) > 10 * m_spread) return false;
    }
    return true;
  }

  // Looks for the places on the faces that are nearest to their centroid.
  Err minimizeSpread(size_t numFaces) {
    std::vector<double> start, steps, paramTols;
    for (size_t k = 0; k < numFaces; ++k) {
      FaceAtVertex const& face = m_faces[k];
      for (int i : {0, 1}) {
        double along;
        bool const isSplit = !findVecComponents2(face.m_pnt - m_average, face.m_d1[i], face.m_normal, &along, nullptr);
        start.push_back(face.m_uv[i]);
        // The first step is half the component, along this derivative, of the offset from the
        // average. A zero step would leave the simplex flat and this parameter unsearched, hence
        // the tiny fallback.
        steps.push_back(isSplit && std::abs(along) > DOUBLE_EPS ? along / 2 : DOUBLE_EPS);
        double const speed = face.m_d1[i].length();
        // A length turned into a parameter distance: with m_tol 0.01 and speed 2 it is 0.000005.
        paramTols.push_back(speed > DOUBLE_EPS ? 0.001 * m_tol / speed : UNSET_DOUBLE);
      }
    }
    std::vector<XYZ> pnts(numFaces);
    auto const getMeanDistance = [&](double const* x, double* value) {
      for (size_t k = 0; k < numFaces; ++k) getSurface(k)->evaluate(x + 2 * k, pnts[k]);
      XYZ const centre = getAverage(pnts);
      *value = 0;
      for (XYZ const& pnt : pnts) *value += vecDist(pnt, centre) / numFaces;
      return ERR_SUCCESS;
    };
    std::vector<double> best(start.size());
    double spread;
    NelderMeadSimplexMethod method(static_cast<int>(start.size()), getMeanDistance);
    if (Err err = method.minimize(start.data(), steps.data(), paramTols.data(), 0.1 * m_tol, MAX_ITERATIONS,
                                  best.data(), &spread)) {
      return err;
    }
    for (size_t k = 0; k < numFaces; ++k) m_faces[k].m_uv = &best[2 * k];
    return ERR_SUCCESS;
  }

  std::vector<EdgeEnd> const& m_ends;
  std::vector<FaceAtVertex> m_faces;
  XYZ m_average;
  double m_spread;  // the largest distance of an end from the average
  double m_tol;
};

}

Err TempImportVertex::refine(double tol) {
  std::vector<EdgeEnd> const ends = getEnds(m_edges, m_ends);
  if (ends.empty()) return ERR_NONE_FOUND;
  std::vector<XYZ> pnts;
  for (EdgeEnd const& end : ends) pnts.push_back(end.evaluate(end.getUV()));
  XYZ const average = getAverage(pnts);
  double const spread = getMaxDistance(pnts, average);
  if (spread >= 0.3 * tol) {
    std::vector<Face*> const faces = getDistinctFaces(ends);
    if (faces.size() < 3) return ERR_NONE_FOUND;
    CommonPntFinder finder(ends, faces, average, spread, tol);
    if (Err err = finder.find()) return err;
    // Edges are changed only after the whole search has succeeded, so a failure leaves them as
    // they were.
    for (FaceAtVertex const& face : finder.getFaces())
      for (EdgeEnd const& end : ends)
        if (face.m_isSolved && end.m_face == face.m_face) tweakEdgeEnd(end.m_edge, end.m_side, face.m_uv, end.m_end);
  }
  m_pnt = average;
  return ERR_SUCCESS;
}

// Giving each face its own edges

void TempImportVertex::splitEdge(Edge* edge, Geometry* geom, Edge** newEdge) {
  Face* const face = edge->getFace(1);
  // An edge with one face on both sides stands in its loop once.
  if (!edge->getFace(0) || !face || face == edge->getFace(0)) return;
  EdgeHist const hist(ImportElementSplitEdge, edge->getTag(), -1, -1);
  // The copy has the second face as its only one, on side 0. So the direction flag is turned over,
  // and only the parameters of side 1 are taken along.
  auto* const copy = new Edge(geom, &hist, face, nullptr, /*flip=*/!edge->isFlipped(), /*is3DArc=*/false);
  for (int i = 0; i < edge->numPnts(); ++i)
    (void)copy->addEdgePnt({edge->getPnt(i)[1], nullptr}, /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false);
  copy->set3DArc(edge->is3DArc());

  // The copy enters the loop before the edge leaves it, because a neighbour has to mark the place.
  // If the edge is alone in its loop, it serves as that neighbour itself.
  if (edge->m_next[1]) {
    Edge* const after = edge->next(face);
    if (after && after != edge) {
      copy->insertBefore(after, face, /*updateEnvelopes=*/false);
    } else {
      copy->insertAfter(edge, face, /*updateEnvelopes=*/false);
    }
    edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  }
  edge->setFace(1, nullptr);
  *newEdge = copy;
}

void TempImportVertex::splitEdges(Geometry* geom) {
  std::vector<EdgeEnd> const ends = getEnds(m_edges, m_ends);
  for (Face* face : getDistinctFaces(ends)) {
    UV first, sum;
    int count = 0;
    for (EdgeEnd const& end : ends) {
      if (end.m_face != face) continue;
      // Parameters are added up on the sheet of the first end. With a period of 10, ends at 0.2
      // and 9.9 count as 0.2 and -0.1 and give 0.05, while the plain average of 5.05 would lie
      // half a period away.
      if (count++ == 0) first = end.getUV();
      sum = sum + moveToSheetOf(face, end.getUV(), first);
    }
    UV const average = sum * (1.0 / count);
    XYZ pnt;
    double d1[2][3];
    face->evaluate(average, pnt, d1);
    // Where a derivative vanishes, as at the pole of a sphere, different parameters can give the
    // same point, so these ends aren't averaged.
    if (vecIsNull(d1[0]) || vecIsNull(d1[1])) continue;
    for (EdgeEnd const& end : ends)
      if (end.m_face == face) tweakEdgeEnd(end.m_edge, end.m_side, average, end.m_end);
  }
  // New edges are appended on the way. They have one face and stay as they are.
  for (int i = 0; i < m_edges.size(); ++i) {
    Edge* newEdge = nullptr;
    splitEdge(m_edges[i], geom, &newEdge);
    if (!newEdge) continue;
    TempImportVertex* const other = m_otherVertices[i];
    int const end = m_ends[i];
    addEdge(newEdge, end, other);
    // The twin has the same points in the same order, so an edge that ends here, with 1, starts at
    // the other vertex, with 0. Entering it there lets that vertex move its end later.
    if (other) other->addEdge(newEdge, 1 - end, this);
  }
}
