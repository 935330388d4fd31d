// Whether an edge lies in a face, in a surface, or where two surfaces meet.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/PntWithinState.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

// The sine of the angle at which an edge may still leave the tangent plane: 2 degrees.
constexpr double MAX_TANGENT_SLOPE = 0.034906585039886556;

enum class SampleAnswer { LIES, DIFFERS, UNDECIDED, FAILED };

// Compares an edge with a surface, sample by sample.
class EdgeSampler {
 public:
  EdgeSampler(Edge const& edge, Surface const& surface, double tol) : m_edge(edge), m_surface(surface), m_tol(tol) {}

  // The surface of the edge's face on that side has to meet the other one there.
  void setFaceSurface(Surface const* faceSurf, int side) {
    m_faceSurf = faceSurf;
    m_side = side;
  }
  void setFace(Face const* face) { m_face = face; }

  SampleAnswer testAt(double t) {
    XYZ pnt, tangent;
    if (m_edge.evalxyz(t, pnt, tangent, nullptr)) return SampleAnswer::FAILED;
    UV uv;
    double dist = 0;
    Err const err = m_surface.projectPntToSurf(pnt, uv, &dist);
    if (err && err != ERR_SINGULAR) return isBeyondEnd(uv, dist) ? SampleAnswer::DIFFERS : SampleAnswer::UNDECIDED;
    if (dist > m_tol) return SampleAnswer::DIFFERS;
    if (!err && !tangent.unit()) {
      XYZ normal;
      m_surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
      // At an apex or a pole the normal is that of any ruling.
      if (std::abs(vecDot(tangent, normal)) > MAX_TANGENT_SLOPE && !m_surface.isSingularPoint(uv))
        return SampleAnswer::DIFFERS;
    }
    SampleAnswer const onCurve = m_faceSurf ? compareWithIntersection(t, pnt, uv) : SampleAnswer::LIES;
    if (onCurve == SampleAnswer::DIFFERS || !m_face) return onCurve;
    SampleAnswer const inFace = testContainment(uv);
    return inFace == SampleAnswer::LIES ? onCurve : inFace;
  }

 private:
  // Beyond the end of a spline surface a point may have no foot. The projection leaves the nearest point of its grid then: the
  // surface may come nearer than that, but only by the width of a cell.
  bool isBeyondEnd(UV const& nearest, double dist) const {
    int counts[2];
    double corners[2][2], D1[2][3];
    if (m_surface.surfaceType() != SURF_TYPE_HERMITESURF ||
        !m_surface.initTessGrid(TessEpsCntrl().getTessTol(), /*gridMode=*/false, &counts[0], &counts[1]) ||
        m_surface.getWorkingCorners(corners)) {
      return false;
    }
    m_surface.evaluate(nearest, nullptr, D1);
    double width = 0;
    for (int i : {0, 1}) width += vecLength(D1[i]) * (corners[1][i] - corners[0][i]) / (counts[i] - 1);
    return dist > width + m_tol;
  }

  SampleAnswer compareWithIntersection(double t, XYZ const& pnt, UV const& uv) const {
    EdgePnt edgePnt;
    UV refined, refinedOnFace;
    if (m_edge.evalUV(t, &edgePnt) ||
        refineSurfIntPoint(&m_surface, m_faceSurf, uv, edgePnt[m_side], refined, refinedOnFace)) {
      return SampleAnswer::UNDECIDED;
    }
    XYZ common;
    m_surface.evaluate(refined, common);
    return vecDist(common, pnt) > m_tol ? SampleAnswer::DIFFERS : SampleAnswer::LIES;
  }

  SampleAnswer testContainment(UV const& uv) {
    if (m_hasInsideBox && isInsideBox(uv)) return SampleAnswer::LIES;
    PntWithinState state = PNT_OUTSIDE;
    if (m_face->isPntWithinFace(uv, m_tol, &state, nullptr, nullptr, /*outerLoopsOnly=*/false, m_insideBox))
      return SampleAnswer::FAILED;
    if (state == PNT_OUTSIDE) return SampleAnswer::DIFFERS;
    m_hasInsideBox =
        state == PNT_INSIDE && m_insideBox[1][0] > m_insideBox[0][0] && m_insideBox[1][1] > m_insideBox[0][1];
    return SampleAnswer::LIES;
  }

  bool isInsideBox(UV const& uv) const {
    for (int i = 0; i < 2; ++i) {
      double const lo = m_insideBox[0][i], hi = m_insideBox[1][i];
      if (!(hi > lo + DOUBLE_EPS)) return A_FAIL(false, 8, "Unset containedRect is being used.");
      if (!(uv[i] > lo + DOUBLE_EPS && uv[i] < hi - DOUBLE_EPS)) return false;
    }
    return true;
  }

  Edge const& m_edge;
  Surface const& m_surface;
  double m_tol;
  Surface const* m_faceSurf = nullptr;
  int m_side = 0;
  Face const* m_face = nullptr;
  // A part of the face found inside its boundary, which spares the next sample the search.
  double m_insideBox[2][2] = {{UNSET_DOUBLE, UNSET_DOUBLE}, {-UNSET_DOUBLE, -UNSET_DOUBLE}};
  bool m_hasInsideBox = false;
};

int findSideOfSurface(Edge const& edge, Surface const* surface) {
  for (int side = 0; side < 2; ++side)
    if (edge.getFace(side) && edge.getFace(side)->getSurface() == surface) return side;
  return -1;
}

}

Err edgeLiesInFaceOrSurface(Edge const* edge, Face const* face, Surface const* surface, Surface const* faceSurf,
                            TessEpsCntrl const* tols, bool checkContainment, bool* lies) {
  *lies = false;
  if (!edge || !surface || (checkContainment && !face) || (face && face->getSurface() != surface))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to edgeLiesInFaceOrSurface.");
  EdgeSampler sampler(*edge, *surface, tols->getVertexEps());
  if (faceSurf) {
    int const side = findSideOfSurface(*edge, faceSurf);
    if (side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad IntCrvSurfinput to edgeLiesInFaceOrSurface.");
    sampler.setFaceSurface(faceSurf, side);
  }
  if (checkContainment) sampler.setFace(face);

  bool isDecided = true;
  for (double const t : {0.0, 0.5, 1.0}) {
    SampleAnswer const answer = sampler.testAt(t);
    if (answer == SampleAnswer::FAILED) return ERR_FAILURE;
    if (answer == SampleAnswer::DIFFERS) return ERR_SUCCESS;
    if (answer == SampleAnswer::UNDECIDED) isDecided = false;
  }
  *lies = isDecided;
  return isDecided ? ERR_SUCCESS : ERR_FAILURE;
}

Err edgeLiesInFace(Edge const* edge, Face const* face, TessEpsCntrl const* tols, bool* lies) {
  if (lies) *lies = false;
  if (!edge || !face || !tols || !lies) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for edgeLiesInFace.");
  if (edge->getSide(face) >= 0) {
    *lies = true;
    return ERR_SUCCESS;
  }
  return edgeLiesInFaceOrSurface(edge, face, face->getSurface(), nullptr, tols, /*checkContainment=*/true, lies)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

Err edgeLiesInSurface(Edge const* edge, Surface const* surface, TessEpsCntrl const* tols, bool* lies) {
  if (lies) *lies = false;
  if (!edge || !surface || !tols || !lies) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to edgeLiesInSurface.");
  for (int side = 0; side < 2 && surface->surfaceType() == SURF_TYPE_PLANE; ++side) {
    Face const* const face = edge->getFace(side);
    if (!face) continue;
    Surface const* const faceSurf = face->getSurface();
    if (!faceSurf) return A_FAIL(ERR_FAILURE, 5, "Null edge surface pointer!");
    if (faceSurf == surface || surfacesAreCoincident(faceSurf, surface)) {
      *lies = true;
      return ERR_SUCCESS;
    }
  }
  return edgeLiesInFaceOrSurface(edge, nullptr, surface, nullptr, tols, /*checkContainment=*/false, lies) ? ERR_FAILURE
                                                                                                          : ERR_SUCCESS;
}

Err edgeLiesAtIntCurve(Edge const* edge, Surface const* surface, Surface const* faceSurf, TessEpsCntrl const* tols,
                       bool* lies) {
  if (lies) *lies = false;
  if (!edge || !surface || !faceSurf || !tols || !lies)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for edgeLiesAtIntCurve.");
  return edgeLiesInFaceOrSurface(edge, nullptr, surface, faceSurf, tols, /*checkContainment=*/false, lies)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
