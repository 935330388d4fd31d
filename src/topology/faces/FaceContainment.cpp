#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

namespace {

// A box in the parameter plane, as callers hand it through: the low corner, then the high one.
struct Box {
  double m_corners[2][2] = {{-UNSET_DOUBLE, -UNSET_DOUBLE}, {UNSET_DOUBLE, UNSET_DOUBLE}};

  void copyTo(double (*out)[2]) const { std::copy(&m_corners[0][0], &m_corners[0][0] + 4, &out[0][0]); }
};

struct Metric {
  double m_form[2][2] = {{1, 0}, {0, 1}};
  bool m_isKnown = false;

  Metric(Surface const* surface, double const* uv)
      : m_isKnown(surface && computeFundamentalForms(surface, uv, m_form, nullptr) == ERR_SUCCESS) {
    if (!m_isKnown) {
      m_form[0][0] = m_form[1][1] = 1;
      m_form[0][1] = m_form[1][0] = 0;
    }
  }
};

// The face whose boundary is its envelope: four comparisons do.
Err isPntWithinEnvelopeFace(Face const* face, double const* uv, double tol, PntWithinState* state,
                            double (*insideBox)[2]) {
  if (state) *state = PNT_OUTSIDE;
  if (!uv || !state) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::isPntWithinFace");
  Surface const* const surface = face->getOwnSurface();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Surface in isPntWithinEnvelopeFace");
  Metric const metric(surface, uv);
  Envelope env;
  if (face->getEnvelope(&env) || !env.isSet())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid Envelope in isPntWithinEnvelopeFace");

  bool isOutside = false, isNearBoundary = false;
  for (int i = 0; i < 2; ++i) {
    double const margin = (metric.m_isKnown ? tol * (0.5 * metric.m_form[i][i] + 0.5) : tol) + DOUBLE_EPS;
    isOutside |= uv[i] < env[0][i] - margin || uv[i] > env[1][i] + margin;
    isNearBoundary |= uv[i] < env[0][i] + margin || uv[i] > env[1][i] - margin;
  }
  *state = isOutside ? PNT_OUTSIDE : isNearBoundary ? PNT_ON_BOUNDARY : PNT_INSIDE;

  if (insideBox) {
    if (*state == PNT_ON_BOUNDARY) env.updateEnvelopeForPnt(uv);
    if (isOutside)
      Box().copyTo(insideBox);
    else
      (void)env.getCorners(insideBox);
  }
  return ERR_SUCCESS;
}

// The narrowed box lies inside; what is within the tolerance of it counts as inside too.
void growInsideBox(Box const& narrowed, double tol, Metric const& metric, double (*insideBox)[2]) {
  auto const& c = narrowed.m_corners;
  if (!(c[0][0] + DOUBLE_EPS < c[1][0] && c[0][1] + DOUBLE_EPS < c[1][1])) return;
  for (int i = 0; i < 2; ++i) {
    double const margin = metric.m_isKnown ? tol / (guardedSqrt(metric.m_form[i][i]) + DOUBLE_EPS) : tol;
    insideBox[0][i] = c[0][i] - margin - DOUBLE_EPS;
    insideBox[1][i] = c[1][i] + margin + DOUBLE_EPS;
  }
}

}

Err Face::isPntWithinFace(double const* uv, double tol, PntWithinState* state, Edge const** pBndEdge, double* bndParam,
                          bool outerLoopsOnly, double (*insideBox)[2], bool usePolygon,
                          FaceContainmentCurveCacheInfo* cache) const {
  if ((m_faceFlags & FF_ENVELOPE_FACE) && !pBndEdge) return isPntWithinEnvelopeFace(this, uv, tol, state, insideBox);

  if (state) *state = PNT_OUTSIDE;
  if (pBndEdge) *pBndEdge = nullptr;
  if (bndParam) *bndParam = 0;
  if (!uv || !state || !pBndEdge != !bndParam)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::isPntWithinFace");
  if (!m_pFirstLoop) {
    *state = PNT_INSIDE;
    return ERR_SUCCESS;
  }

  Metric metric(m_pSurf.get(), uv);
  bool isInEnvelope = true;
  // Curved edges may reach out of it between their points.
  double const reach = std::max(tol, TessEpsCntrl().getTessTol());
  if (!isPntWithinEnvelope(uv, reach, &isInEnvelope, metric.m_isKnown ? nullptr : metric.m_form) && !isInEnvelope)
    return ERR_SUCCESS;

  Box box;
  if (insideBox) {
    Envelope env;
    if (!getEnvelope(&env)) (void)env.getCorners(box.m_corners);
  }
  double(*const boxToNarrow)[2] = insideBox ? box.m_corners : nullptr;
  int numContaining = 0;
  for (EdgeLoop const* loop = getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen() || !loop->first() || (outerLoopsOnly && !loop->isCCW())) continue;
    GEdge const* bndEdge = nullptr;
    PntWithinState const loopState =
        usePolygon ? (loop->pntInsidePolygon(uv, boxToNarrow) ? PNT_INSIDE : PNT_OUTSIDE)
                   : loop->pntWithin(uv, tol, &bndEdge, boxToNarrow, metric.m_isKnown ? metric.m_form : nullptr, cache);
    if (loopState == PNT_ON_BOUNDARY) {
      if (pBndEdge) {
        if (!bndEdge || !bndEdge->isKindOf(Edge::s_GetARunTimeClass()))
          return A_FAIL(ERR_FAILURE, 5, "Cannot downcast GEdge to Edge!");
        *pBndEdge = static_cast<Edge const*>(bndEdge);
      }
      *state = PNT_ON_BOUNDARY;
      if (pBndEdge && (*pBndEdge)->projectUVPnt(this, uv, bndParam, nullptr, nullptr))
        return A_FAIL(ERR_FAILURE, 5, "Edge::projectUVPnt failed in Face::isPntWithinFace");
      return ERR_SUCCESS;
    }
    if (loopState != PNT_INSIDE) continue;
    ++numContaining;
    if (outerLoopsOnly) break;
  }
  // Nested loops alternate.
  if (numContaining % 2 == 0) return ERR_SUCCESS;
  *state = PNT_INSIDE;
  if (insideBox && !outerLoopsOnly) growInsideBox(box, tol, metric, insideBox);
  return ERR_SUCCESS;
}

Err Face::isPntWithinEnvelope(double const* uv, double tol, bool* inside, double const (*metric)[2]) const {
  if (!m_pSurf) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
  return m_pSurf->isPntWithinEnvelope(uv, tol, inside, metric);
}

namespace {

bool isBoxSet(double const (*box)[2]) { return box && box[1][0] > box[0][0] + DOUBLE_EPS; }

bool isWellInside(double const* uv, double const (*box)[2]) {
  return uv[0] > box[0][0] + DOUBLE_EPS && uv[0] < box[1][0] - DOUBLE_EPS && uv[1] > box[0][1] + DOUBLE_EPS &&
         uv[1] < box[1][1] - DOUBLE_EPS;
}

}

Err Face::pntxyzWithinFace(double const* xyz, TessEpsCntrl const& tol, PntWithinState* state, Edge const** pBndEdge,
                           double* bndParam, double* uvOut, bool* onFace, bool outerLoopsOnly,
                           double (*insideBox)[2]) const {
  if (state) *state = PNT_OUTSIDE;
  if (pBndEdge) *pBndEdge = nullptr;
  if (bndParam) *bndParam = 0;
  if (uvOut) uvOut[0] = uvOut[1] = 0;
  if (onFace) *onFace = false;
  if (!xyz || !state || !pBndEdge != !bndParam)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::pntxyzWithinFace");

  UV uv;
  double dist = 0;
  if (Err const err = projectPntToSurf(xyz, uv, &dist)) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;

  bool const hasBox = isBoxSet(insideBox);
  double const eps = tol.getVertexEps();
  if (hasBox && isWellInside(uv, insideBox)) {
    *state = PNT_INSIDE;
  } else if (isPntWithinFace(uv, eps, state, pBndEdge, bndParam, outerLoopsOnly, insideBox)) {
    if (insideBox && !hasBox) {
      insideBox[0][0] = insideBox[0][1] = 1;
      insideBox[1][0] = insideBox[1][1] = -1;
    }
    return ERR_FAILURE;
  }
  if (uvOut) std::copy(&uv.u, &uv.u + 2, uvOut);
  if (onFace) *onFace = *state != PNT_OUTSIDE && dist <= eps;
  return ERR_SUCCESS;
}

// A point inside

namespace {

// A point at the given distance from the middle of the edge, square to it towards the inside. False: there is none.
bool stepInside(Face const* face, Edge const* edge, double dist, double* xyz) {
  XYZ middle, tangent, normal, inward;
  if (edge->evalxyz(0.5, face, middle, tangent, nullptr) || tangent.unit()) return false;
  int const side = edge->getSide(face);
  UV uv;
  if (side < 0 || edge->evalUVAlongFaceLoop(0.5, side, uv)) return false;
  face->evaluate(uv, nullptr, nullptr, nullptr, normal);
  vecCross(normal, tangent, inward);
  if (inward.unit()) return false;
  vecLinCom(1, middle, dist, inward, xyz);
  return true;
}

}

Err Face::getTestPntInsideFace(double dist, double* xyzOut, double* uvOut) const {
  // Large steps first: they get away from the boundary.
  for (double factor : {32, 16, 8, 4, 2}) {
    for (ConstEdgeLoopIter it(this); !it.isDone(); it.increment()) {
      XYZ xyz;
      UV uv;
      if (!stepInside(this, it.data(), factor * dist, xyz) || projectPntToSurf(xyz, uv)) continue;
      PntWithinState state = PNT_OUTSIDE;
      if (isPntWithinFace(uv, dist, &state)) return ERR_FAILURE;
      if (state != PNT_INSIDE) continue;
      if (xyzOut) std::copy(&xyz.x, &xyz.x + 3, xyzOut);
      if (uvOut) std::copy(&uv.u, &uv.u + 2, uvOut);
      return ERR_SUCCESS;
    }
  }
  return ERR_FAILURE;
}
