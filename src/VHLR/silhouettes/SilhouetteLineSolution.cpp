/*
 * Draws the straight silhouettes of a face from the places where the function vanishes on its
 * boundary. The root search gives crossings, and edges that are zero all along; makeNumberEven
 * mends an odd number of crossings, since a line needs two ends. LineJoiner then turns crossings
 * into points with directions, sorts them along common lines and joins neighbours two by two. Its
 * three steps share one array and must run in that order. If a step before the joining fails, no
 * polyline is added, though edges and params may have been filled.
 */
#include "VHLR/silhouettes/SilhouetteLineSolution.h"

#include "VHLR/silhouettes/SilhouetteFuncOnFace.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteLineSolution";

namespace {

struct LineEnd {
  XYZ point;
  XYZ dir;         // unit, of the silhouette
  int group = -1;  // the line that it lies on
  double t = 0;    // along that line, from the first end found there
  UV uv;
};

// --- An odd number of crossings

bool isRevolvedLine(Surface const* surface) { return surfaceCast<SurfRev>(surface)->getProfileCurveType() == GCT_LINE; }

// A boundary edge that is a silhouette itself loses one end where a corner is a hair off. Of the faces on its sides the one where
// the function is positive has the line. False: the crossing is no end of such an edge.
bool findOtherEnd(Face const* face, double vertexEps, Arr<Edge*> const& zeroEdges, RootOnEdge const& crossing,
                  RootOnEdge* other) {
  XYZ pnt, corner;
  face->evaluate(crossing.m_uv, pnt);
  for (Edge* edge : zeroEdges) {
    int const side = edge->getSide(face);
    for (int const end : {0, 1}) {
      // The zero edge lies on one side of its own end, so the value on the other side decides:
      // before the crossing at its start, after it at its end.
      double const besideEdge = end == 0 ? crossing.m_valueBefore : crossing.m_valueAfter;
      if (besideEdge <= 0 || edge->evalxyz(end, face, corner, /*d1=*/nullptr, /*d2=*/nullptr) ||
          vecDist(pnt, corner) > vertexEps) {
        continue;
      }
      other->m_pEdge = edge;
      // The partner goes to the far end of the edge. Ends are counted along the loop here, while
      // m_param runs along the edge itself, hence the conversion.
      other->m_param = toLoopParam(edge, side, 1 - end);
      return !edge->evalUVAlongFaceLoop(1 - end, side, other->m_uv);
    }
  }
  return false;
}

// On a surface where silhouettes have a constant u each crossing has a partner there. Those without one get it or go; if the
// number stays odd, so does one of two at the same place.
void pairCrossings(Face const* face, double vertexEps, Arr<Edge*> const& zeroEdges, Arr<RootOnEdge>* crossings) {
  auto const hasPartner = [&](int i) {
    for (int j = 0; j < crossings->size(); ++j) {
      if (j != i && std::abs((*crossings)[i].m_uv[0] - (*crossings)[j].m_uv[0]) < TENTH_DEGREE) return true;
    }
    return false;
  };
  // Going backwards, remove(i) disturbs only places already seen, and partners appended at the end
  // aren't visited.
  for (int i = crossings->size() - 1; i >= 0; --i) {
    if (hasPartner(i)) continue;
    RootOnEdge other;
    if (findOtherEnd(face, vertexEps, zeroEdges, (*crossings)[i], &other)) {
      crossings->append(other);
    } else {
      crossings->remove(i);
    }
  }
  if (crossings->size() % 2 == 0) return;
  // Taking out one crossing makes the number even, so the search stops at the first two that
  // coincide.
  for (int i = 0; i < crossings->size(); ++i) {
    XYZ pnt, other;
    face->evaluate((*crossings)[i].m_uv, pnt);
    for (int j = i + 1; j < crossings->size(); ++j) {
      face->evaluate((*crossings)[j].m_uv, other);
      if (vecDist(pnt, other) < vertexEps) return crossings->remove(i);
    }
  }
}

// Silhouettes don't start where a boundary edge that is one itself ends.
void removeEndsOfZeroEdges(Face const* face, double vertexEps, Arr<Edge*> const& zeroEdges,
                           Arr<RootOnEdge>* crossings) {
  for (int i = crossings->size() - 1; i >= 0; --i) {
    RootOnEdge const& crossing = (*crossings)[i];
    Edge const* const edge = crossing.m_pEdge;
    XYZ tangent;
    (void)edge->evalxyz(crossing.m_param, /*xyz=*/nullptr, tangent, /*d2=*/nullptr);
    // This is vertexEps as a span of the edge's parameter: 0.001 at a tangent of length 10 is
    // 0.0001. The lower bound of the divisor keeps tol at 0.5 or less, even for a zero tangent.
    double const tol = vertexEps / std::max(2 * vertexEps, tangent.length());
    double const param = toLoopParam(edge, edge->getSide(face), crossing.m_param);
    auto const endsHere = [&](Edge const* zeroEdge) {
      // Either the crossing sits at the start of the edge after a zero edge, or at the end of the
      // edge before one.
      return (zeroEdge->next(face) == edge && param < tol) || (zeroEdge->prev(face) == edge && param > 1 - tol);
    };
    // The reference crossing points into the array, so nothing may read it after the removal.
    if (std::any_of(zeroEdges.begin(), zeroEdges.end(), endsHere)) crossings->remove(i);
  }
}

Err makeNumberEven(Face const* face, double vertexEps, Arr<Edge*> const& zeroEdges, Arr<RootOnEdge>* crossings) {
  auto const isOdd = [&] { return crossings->size() % 2 != 0; };
  // An even number is taken as it is, with no search for partners.
  if (!isOdd()) return ERR_SUCCESS;
  Surface const* const surface = face->getSurface();
  bool const isSurfRev = surface->surfaceType() == SURF_TYPE_SURFREV;
  // isRevolvedLine uses the cast without a check, so a failed one must be caught first.
  if (isSurfRev && !surfaceCast<SurfRev>(surface)) {
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
  }
  if (surface->surfaceType() == SURF_TYPE_CYLSURF || (isSurfRev && isRevolvedLine(surface))) {
    pairCrossings(face, vertexEps, zeroEdges, crossings);
  }
  if (isOdd() && !zeroEdges.empty()) removeEndsOfZeroEdges(face, vertexEps, zeroEdges, crossings);
  return isOdd() ? A_FAIL(ERR_FAILURE, 5, "Cannot compute silhouette edges") : ERR_SUCCESS;
}

// --- Lines

class LineJoiner {
 public:
  // A null viewDir means a perspective view from eye, so one of the two is needed. The ends are
  // held by reference, which lets const methods change them.
  LineJoiner(Face const* face, double const* viewDir, double const* eye, Arr<LineEnd>& ends)
      : m_face(face), m_surface(face->getSurface()), m_viewDir(viewDir), m_eye(eye), m_ends(ends) {}

  Err addEnds(Arr<RootOnEdge> const& crossings) const {
    m_ends.clear();
    for (RootOnEdge const& crossing : crossings) {
      LineEnd& end = m_ends.extend();
      end.uv = crossing.m_uv;
      m_face->evaluate(end.uv, end.point);
      UV dir;
      if ((m_viewDir ? m_surface->findSilhouetteDir(m_viewDir, end.uv, dir)
                     : m_surface->findPerspectiveSilhouetteDir(m_eye, end.uv, dir)) ||
          m_surface->evaluateVec(end.uv, dir, end.dir)) {
        return ERR_FAILURE;
      }
      // Unit length makes t and the distances from the line true lengths. One end without a
      // direction gives up the whole face.
      if (end.dir.unit()) return A_FAIL(ERR_FAILURE, 5, "Singular silhouette point.");
    }
    return ERR_SUCCESS;
  }

  void sortAlongLines(double vertexEps) const {
    int numGroups = 0;
    for (int i = 0; i < m_ends.size(); ++i) {
      LineEnd& first = m_ends[i];
      if (first.group >= 0) continue;
      first.group = numGroups++;
      for (int j = i + 1; j < m_ends.size(); ++j) {
        LineEnd& end = m_ends[j];
        if (end.group >= 0 || !vecsAreParallel(first.dir, end.dir) ||
            linePntDist(end.point, first.point, first.dir) > vertexEps) {
          continue;
        }
        end.group = first.group;
        // The first end's direction serves for the whole line, so that t has one sense. With the
        // first end at 0, others at 5, 2 and -3 sort to -3, 0, 2, 5 and are joined as -3 to 0 and
        // 2 to 5.
        end.t = vecDot(first.dir, end.point - first.point);
      }
    }
    std::stable_sort(m_ends.begin(), m_ends.end(), [](LineEnd const& a, LineEnd const& b) {
      return a.group != b.group ? a.group < b.group : a.t < b.t;
    });
  }

  void joinPairs(bool convexOnly, OwnerArr<GPolyLine>* polylines, Arr<Arr<double[2]>>* uvLoops) const {
    for (int i = 0; i + 1 < m_ends.size(); i += 2) {
      LineEnd const &first = m_ends[i], &second = m_ends[i + 1];
      // An odd number of ends on a line shifts the pairs: with three on one line and one on the
      // next, the second pair mixes both and is dropped.
      if (first.group != second.group) {
        A_WARN(5, "Mismatched silhouette end points; ignoring this pair of end points.");
        continue;
      }
      // One end stands for the whole line. Both tests come before any output is touched, so that
      // uvLoops and polylines grow together.
      if (convexOnly && isConcave(first)) continue;
      if (uvLoops) {
        Arr<double[2]>& uvs = uvLoops->extend();
        uvs.append(first.uv);
        uvs.append(second.uv);
      }
      Arr<XYZ> points;
      points.append(first.point);
      points.append(second.point);
      auto polyline = std::make_unique<GPolyLine>();
      polyline->setCoord(points);
      polylines->append(polyline.release());
    }
  }

 private:
  bool isConcave(LineEnd const& end) const {
    XYZ view = m_viewDir ? XYZ(m_viewDir) : end.point - XYZ(m_eye);
    UV dir;
    double curvature;
    if (view.unit() || m_surface->projectVec(end.uv, view, dir) ||
        computeNormalCurvature(m_surface, end.uv, dir, &curvature)) {
      // What can't be decided counts as not concave, so the line is drawn.
      return false;
    }
    // Convex is negative, seen from the face's own normal: -0.5 is kept, while 0.5 goes, and so
    // does 0, since a flat place counts as concave.
    return (m_face->isNormalFlipped() ? -curvature : curvature) > -DOUBLE_EPS;
  }

  Face const* m_face;
  Surface const* m_surface;
  double const* m_viewDir;
  double const* m_eye;
  Arr<LineEnd>& m_ends;
};

}

void silhouetteLineSolution(SilhouetteFuncOnFace const& func, Face const* face, double const* viewDir,
                            double const* eye, bool convexOnly, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                            Arr<double>* params, Arr<Arr<double[2]>>* uvLoops) {
  if (!face) return A_WARN(5, "Invalid input for silhouetteLineSolution.");
  if (!face->getSurface()) return A_WARN(5, "Null surface.");
  double const vertexEps = TessEpsCntrl().getVertexEps();
  Arr<RootOnEdge> crossings;
  Arr<Edge*> zeroEdges;
  // What was found before a failure still counts.
  (void)findRootsOnFaceBndy(&func, face, &crossings, edges, params, /*numSamples=*/2, &zeroEdges);
  if (crossings.empty() || makeNumberEven(face, vertexEps, zeroEdges, &crossings)) return;

  // One array serves all calls on a thread, so addEnds must clear it before a new face.
  static thread_local Arr<LineEnd> ends;  // keeps its memory from face to face
  LineJoiner const joiner(face, viewDir, eye, ends);
  if (joiner.addEnds(crossings)) return;
  joiner.sortAlongLines(vertexEps);
  joiner.joinPairs(convexOnly, polylines, uvLoops);
}
