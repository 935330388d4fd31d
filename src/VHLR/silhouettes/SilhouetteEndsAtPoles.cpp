// End points of silhouettes where a whole parameter line is one point in space.
#include "VHLR/silhouettes/SilhouetteGenerator.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

namespace {

// --- Surfaces of revolution: in closed form

class SurfRevPoleCorrector {
 public:
  Err init(Surface const* surface) {
    if (surface->getEnvelope(&m_env)) return A_FAIL(ERR_FAILURE, 5, "Surface envelope needed.");
    auto const* const surfRev = surfaceCast<SurfRev>(surface);
    if (!surfRev) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType and downcast.");
    surfRev->getVecs(m_x, m_y, /*zVec=*/nullptr, /*center=*/nullptr);
    if (!surfRev->isParamCyclic(0, &m_period)) {
      return A_FAIL(ERR_FAILURE, 5, "Expected SurfRev to be periodic in u coordinate.");
    }
    return ERR_SUCCESS;
  }

  // Within the tolerance of a pole there is no telling which way leads into the face. False: the end point isn't beside one.
  bool moveToPole(Surface const* surface, Face const* face, double vertexEps, RootOnEdge* end) const {
    if (end->m_onArtificialEdge || surface->isSingularPoint(end->m_uv)) return false;
    Edge const* const edge = end->m_pEdge;
    bool const isAtLast = end->m_param > 0.5;
    UV const pole = (isAtLast ? edge->m_last : edge->m_first)[edge->getSide(face)];
    if (!surface->isSingularPoint(pole) || isEndpointOfEdge(end->m_param, edge, vertexEps) == NOT_AN_ENDPOINT) {
      return false;
    }
    end->m_param = isAtLast ? 1 : 0;
    std::copy_n(&pole[0], 2, end->m_uv);
    return true;
  }

  // The silhouette leaves the pole square to the line of sight, one way or the other. False: the face has both angles, and
  // can't tell which of them an end point stands for.
  bool findAngle(XYZ const& view, double* u) const {
    double const middle = (m_env[0][0] + m_env[1][0]) / 2;
    double const angle = std::atan2(-vecDot(view, m_x), vecDot(view, m_y));
    double const candidates[2] = {putInRange(angle, middle, m_period), putInRange(angle + PI, middle, m_period)};
    bool isInFace[2];
    for (int i = 0; i < 2; ++i) {
      if (std::abs(*u - candidates[i]) <= DOUBLE_EPS) return true;
      isInFace[i] = candidates[i] >= m_env[0][0] - DOUBLE_EPS && candidates[i] <= m_env[1][0] + DOUBLE_EPS;
    }
    if (isInFace[0] && isInFace[1]) return false;
    if (isInFace[0] || isInFace[1]) *u = candidates[isInFace[0] ? 0 : 1];
    return true;
  }

  // Where the profile reaches the axis at a slant, the normal turns with u, and the boundary search found the right place.
  bool isPointed(Surface const* surface, double const* uv) const {
    XYZ pnt, normal, axis, across;
    surface->evaluate(uv, pnt, /*D1=*/nullptr, /*D2=*/nullptr, normal);
    vecCross(m_x, m_y, axis);
    vecCross(normal, axis, across);
    return across.length() > TENTH_DEGREE;
  }

 private:
  Envelope m_env;
  XYZ m_x, m_y;
  double m_period = 0;
};

// --- Other surfaces: by a search along the parameter line

// Along the line the surface's normal is the limit of D2[idx][other] x D2[other][other] beside it. It vanishes against the
// line of sight where a silhouette leaves the pole.
class AdjustSilhouettePointRootFinder final : public BracketedRoot {
 public:
  AdjustSilhouettePointRootFinder(Surface const* surface, int idx, double const uv[2], double const view[3])
      : m_pSurface(surface), m_idx(idx), m_otherIdx(1 - idx), m_uv(uv), m_view(view) {}

  Err f(double t, double* value) override {
    if (!value) {
      return A_FAIL(ERR_FAILURE, 5, "Invalid AdjustSilhouettePointRootFinder object or input.");
    }
    UV uv = m_uv;
    uv[m_idx] = t;
    XYZ pnt, normal;
    double D1[2][3], D2[2][2][3];
    m_pSurface->evaluate(uv, pnt, D1, D2);
    vecCross(D2[m_idx][m_otherIdx], D2[m_otherIdx][m_otherIdx], normal);
    *value = vecDot(normal, m_view);
    return ERR_SUCCESS;
  }

 private:
  Surface const* m_pSurface;
  int m_idx;  // the parameter along the line
  int m_otherIdx;
  UV m_uv;
  XYZ m_view;
};

// The two edges that meet at a pole, in the order of the loop.
struct EdgesAtPole {
  Edge const* before = nullptr;
  Edge const* after = nullptr;
};

// ERR_NOT_APPLICABLE: the pole lies inside the edge.
Err findEdgesAtPole(RootOnEdge const& end, Face const* face, double vertexEps, EdgesAtPole* edges) {
  Edge const* const edge = end.m_pEdge;
  if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge in RootOnEdge.");
  int const side = edge->getSide(face);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent data in SilhouetteGenerator.");
  bool isAtLoopEnd = end.m_onArtificialEdge;
  if (!isAtLoopEnd) {
    WhichEnd const which = isEndpointOfEdge(end.m_param, edge, vertexEps);
    if (which == NOT_AN_ENDPOINT) {
      return A_FAIL(ERR_NOT_APPLICABLE, 5, "Unexpected: surface singularity at interior of edge.");
    }
    isAtLoopEnd = (which == END_OF_EDGE) == edge->runsWithLoop(side);
  }
  edges->before = isAtLoopEnd ? edge : edge->prev(face);
  edges->after = isAtLoopEnd ? edge->next(face) : edge;
  if (!edges->before || !edges->after) {
    return end.m_onArtificialEdge ? A_FAIL(ERR_FAILURE, 5, "Open EdgeLoop?") : A_FAIL(ERR_FAILURE, 5, "Null edge.");
  }
  for (Edge const* found : {edges->before, edges->after}) {
    if (found->getSide(face) < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent topology.");
    if (found->numPnts() == 0) return A_FAIL(ERR_FAILURE, 5, "Invalid EdgePnt index.");
  }
  return ERR_SUCCESS;
}

class PoleCorrector {
 public:
  explicit PoleCorrector(SilhouetteGenerator const* generator)
      : m_generator(generator), m_face(generator->getFace()), m_surface(m_face->getSurface()) {}

  Err correct(RootOnEdge* end) const {
    XYZ view, pnt;
    double D1[2][3];
    if (m_generator->getViewVecAndFaceData(end->m_uv, view, pnt, D1, /*D2=*/nullptr, /*normal=*/nullptr)) {
      return A_FAIL(ERR_FAILURE, 5, "Cannot determine view vector.");
    }
    bool const vanishes[2] = {isNull(D1[0]), isNull(D1[1])};
    if (vanishes[0] == vanishes[1]) {
      return A_FAIL(ERR_SUCCESS, 5, "Unhandled type of singularity; omitting adjustment of silhouette point.");
    }
    int const idx = vanishes[0] ? 0 : 1;
    AdjustSilhouettePointRootFinder finder(m_surface, idx, end->m_uv, view);
    double value;
    if (finder.f(end->m_uv[idx], &value) || std::abs(value) < TENTH_DEGREE) return ERR_SUCCESS;
    return search(&finder, idx, end);
  }

 private:
  static bool isNull(double const* v) {
    return std::abs(v[0]) <= DOUBLE_EPS && std::abs(v[1]) <= DOUBLE_EPS && std::abs(v[2]) <= DOUBLE_EPS;
  }

  // Between the places on the parameter line where the two edges end.
  Err search(AdjustSilhouettePointRootFinder* finder, int idx, RootOnEdge* end) const {
    EdgesAtPole edges;
    Err const err = findEdgesAtPole(*end, m_face, m_generator->getTols().getVertexEps(), &edges);
    if (err) return err == ERR_NOT_APPLICABLE ? ERR_SUCCESS : ERR_FAILURE;
    int const lastPnt = edges.before->numPnts() - 1;
    double const from = getPntAlongLoop(edges.before, edges.before->getSide(m_face), lastPnt)[idx];
    double const to = getPntAlongLoop(edges.after, edges.after->getSide(m_face), 0)[idx];
    if (std::abs(from - to) <= DOUBLE_EPS) {
      return A_FAIL(ERR_SUCCESS, 5, "Degenerate search interval; omitting adjustment of silhouette point.");
    }
    double root;
    Err const searchErr = finder->solve(std::min(from, to), std::max(from, to), &root);
    if (searchErr && searchErr != ERR_NONE_FOUND) {
      return A_FAIL(ERR_SUCCESS, 5, "Root finder failed; omitting adjustment of silhouette point.");
    }
    end->m_uv[idx] = root;
    return ERR_SUCCESS;
  }

  SilhouetteGenerator const* m_generator;
  Face const* m_face;
  Surface const* m_surface;
};

}

Err SilhouetteGenerator::correctSilParamsAtSingularPoints(Arr<RootOnEdge>* endPoints) const {
  if (!endPoints) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to SilhouetteGenerator::correctSilParamsAtSingularPoints.");
  }
  if (endPoints->empty()) return ERR_SUCCESS;
  Surface const* const surface = m_pFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing face or surface.");
  SurfaceType const type = surface->surfaceType();
  if (type == SURF_TYPE_PLANE || type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF ||
      type == SURF_TYPE_RULEDSURF) {
    return ERR_SUCCESS;
  }

  bool const isRevolved = type == SURF_TYPE_SURFREV;
  SurfRevPoleCorrector surfRevCorrector;
  if (isRevolved && surfRevCorrector.init(surface)) return ERR_FAILURE;
  PoleCorrector const corrector(this);
  for (RootOnEdge& end : *endPoints) {
    if (!isRevolved) {
      if (surface->isSingularPoint(end.m_uv) && corrector.correct(&end)) return ERR_FAILURE;
      continue;
    }
    RootOnEdge atPole = end;
    bool const isMoved = surfRevCorrector.moveToPole(surface, m_pFace, m_pTessEps->getVertexEps(), &atPole);
    if (!surface->isSingularPoint(atPole.m_uv) || surfRevCorrector.isPointed(surface, atPole.m_uv)) continue;
    XYZ view;
    if (getViewVecAndFaceData(atPole.m_uv, view, /*xyz=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, /*normal=*/nullptr)) {
      return A_FAIL(ERR_FAILURE, 5, "Cannot determine view vector.");
    }
    if (surfRevCorrector.findAngle(view, &atPole.m_uv[0])) {
      end = atPole;
    } else if (!isMoved) {
      return A_FAIL(ERR_FAILURE, 5, "Ambiguous results in correctSilParamsAtSingularPoints.");
    }
  }
  return ERR_SUCCESS;
}
