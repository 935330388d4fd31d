// Areas and volumes of faces: integrals along their boundaries, by the theorem of Stokes. Where the surface or an edge can't
// serve, integrals over facets.

#include "topology/faceting/FaceAreaAndVolume.h"

#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/parameters/PathIntegral.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faceting/MeasuringFacets.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

namespace {

enum class BoundaryIntegral { DONE, NOT_INTEGRABLE, CORRUPT };

// Adds where a spline has nodes between two of its parameters, as shares of the way from the first to the second.
void addNodes(GCurve const& profile, double from, double to, std::vector<double>* shares) {
  if (profile.curveType() != GCT_HERMITE && profile.curveType() != GCT_NURBS) return;
  double const end = std::max(from, to);
  for (double node = profile.getNextKnot(std::min(from, to)); node < end; node = profile.getNextKnot(node))
    shares->push_back((node - from) / (to - from));
}

// The shares of a straight way in its parameter plane after which a surface has a node or the way ends.
std::vector<double> findPieces(Surface const& surface, UV const& from, UV const& to) {
  std::vector<double> ends = {1};
  if (auto const* const revolved = surfaceCast<SurfRev>(&surface)) {
    addNodes(*revolved->getProfile(), from.v, to.v, &ends);
  } else if (auto const* const ruled = surfaceCast<RuledSurf>(&surface)) {
    for (int const i : {0, 1})
      if (GCurve const* const profile = ruled->getProfileCurve(i))
        addNodes(*profile, profile->rawParam(from.u), profile->rawParam(to.u), &ends);
  }
  std::sort(ends.begin(), ends.end());
  return ends;
}

// A straight edge may pass many nodes of the surface without a point of its own. Over several of them, two integration rules
// may agree on a wrong value by chance.
int integrateAlongEdge(Face const& face, ParamOneForm const& form, Edge const& edge, int side, double* result) {
  if (!edge.lineOnFace(side)) return pathIntegral(form, &edge, /*inParameterSpace=*/true, 0, 1, side, result);
  UV from, to;
  edge.getEndUV(side, /*end=*/0, from);
  edge.getEndUV(side, /*end=*/1, to);
  *result = 0;
  UV start = from;
  std::vector<double> const pieces = findPieces(*face.getSurface(), from, to);
  for (double const share : pieces) {
    UV const end = from + (to - from) * share;
    if (end == start) continue;  // both profiles often have the same nodes
    double part = 0;
    if (int const code = pathIntegral(form, start, end, static_cast<int>(pieces.size()), &part)) return code;
    *result += part;
    start = end;
  }
  return 0;
}

// Adds what lies between an edge of a planar face and the next one in its loop. The forms of planes grow with the distance
// from the origin, so far away even a gap within the tolerance counts; they are linear, so its middle stands for all of it.
Err addGap(Face const& face, ParamOneForm const& form, Edge const* edge, double* sum) {
  Edge const* const next = edge->next(&face);
  if (!next) return ERR_SUCCESS;
  UV from, to;
  edge->getEndUV(edge->getSide(&face), /*end=*/1, from);
  next->getEndUV(next->getSide(&face), /*end=*/0, to);
  double const width = vecDist2d(from, to);
  bool const isGap = width > DOUBLE_EPS && width <= TessDefaults::VertexEps;  // neither rounding nor a broken loop
  if (!isGap) return ERR_SUCCESS;
  double value[2];
  if (form((from + to) * 0.5, value)) return ERR_FAILURE;
  *sum += vecDot2d(value, to - from);
  return ERR_SUCCESS;
}

// In the parameter plane, along all loops.
BoundaryIntegral integrateAlongLoops(Face const& face, ParamOneForm const& form, double* sum) {
  *sum = 0;
  VirtualEdgeLoopIter it;
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (it.init(loop); !it.isDone(); it.increment()) {
      int const side = getSideOfFace(it.data(), &face);
      if (side < 0) return A_FAIL(BoundaryIntegral::CORRUPT, 5, "Corrupt topology.");
      double part = 0;
      if (integrateAlongEdge(face, form, *it.data(), side, &part)) return BoundaryIntegral::NOT_INTEGRABLE;
      *sum += part;
      if (face.isPlanar() && addGap(face, form, it.data(), sum)) return BoundaryIntegral::NOT_INTEGRABLE;
    }
  }
  return BoundaryIntegral::DONE;
}

// Places in a triangle, by their shares in its corners, and what part of it each stands for. Together they are exact for
// polynomials of the fifth degree.
constexpr double A = 0.101286507323456339, B = 1 - 2 * A, WEIGHT_AB = 0.125939180544827153;
constexpr double C = 0.470142064105115090, D = 1 - 2 * C, WEIGHT_CD = 0.132394152788506181;
constexpr struct {
  double shares[3], weight;
} PLACES[] = {{{1 / 3.0, 1 / 3.0, 1 / 3.0}, 0.225},
              {{B, A, A}, WEIGHT_AB},
              {{A, B, A}, WEIGHT_AB},
              {{A, A, B}, WEIGHT_AB},
              {{D, C, C}, WEIGHT_CD},
              {{C, D, C}, WEIGHT_CD},
              {{C, C, D}, WEIGHT_CD}};

// Calls add(pnt, area) for places all over the face, with the piece of area around each as a vector along the normal. They lie
// on the surface above the facets: flat ones would make thin round bars too small. Planar faces are flat anyway, and fans have
// no (u, v).
template <class Add>
void sampleFacets(Face const& face, FacetedTopology const& facets, Add add) {
  for (int i = 0; i < facets.numFacets(); ++i) {
    double uvs[3][2];
    if (face.isPlanar() || !facets.getFacetUVs(i, uvs)) {
      XYZ pnts[3];
      facets.getFacetPnts(i, reinterpret_cast<double(*)[3]>(pnts));
      add((pnts[0] + pnts[1] + pnts[2]) * (1 / 3.0), vecCross(pnts[1] - pnts[0], pnts[2] - pnts[0]) * 0.5);
      continue;
    }
    double const size = vecCross2d(UV(uvs[1]) - UV(uvs[0]), UV(uvs[2]) - UV(uvs[0])) / 2;
    for (auto const& [shares, weight] : PLACES) {
      XYZ pnt;
      double derivs[2][3];
      face.evaluate(UV(uvs[0]) * shares[0] + UV(uvs[1]) * shares[1] + UV(uvs[2]) * shares[2], pnt, derivs);
      add(pnt, vecCross(XYZ(derivs[0]), XYZ(derivs[1])) * (size * weight));
    }
  }
}

}

double Face::computeArea(bool allowNegative) const {
  if (!isActive()) return 0;
  double area;
  if (integrateArea2Form(&area))
    return A_FAIL(0, 5, "integrateArea2Form failed, Face::computeArea should have an error return.");
  if (area >= -DOUBLE_EPS && area < 0) return 0;
  if (!(area >= 0) && !allowNegative) A_WARN(5, "Face::computeArea:Inside-out face?");
  return area;
}

Err Face::integrateArea2Form(double* area) const {
  if (!area) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::integrateArea2Form.");
  *area = 0;
  if (!getSurface()) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");

  Owner<ParamOneForm> form;
  if (!getSurface()->getArea1Form(&form) && form) {
    double sum;
    BoundaryIntegral const result = integrateAlongLoops(*this, *form, &sum);
    if (result == BoundaryIntegral::CORRUPT) return ERR_FAILURE;
    if (result == BoundaryIntegral::DONE) {
      *area = isFaceAgainstParameters(this) ? -sum : sum;
      return ERR_SUCCESS;
    }
    A_WARN(5, "Analytic area computation failed; resorting to a numerical approximation.");
  }

  bool areFans;
  Owner<FacetedTopology> const facets = makeMeasuringFacets(*this, &areFans);
  if (!facets) return A_FAIL(ERR_FAILURE, 5, "Faceting failed in Face::integrateArea2Form.");
  XYZ total;
  double sum = 0;
  sampleFacets(*this, *facets, [&](XYZ const&, XYZ const& piece) {
    total = total + piece;
    sum += piece.length();
  });
  *area = areFans ? total.length() : sum;
  return ERR_SUCCESS;
}

Err Face::integrateVolume2Form(double const* point, double* volume) const {
  if (!volume) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::integrateVolume2Form.");
  *volume = 0;
  if (!getSurface()) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");

  Owner<ParamOneForm> form;
  if (!getSurface()->getVolume1Form(point, &form) && form) {
    // The loops turn with the normal of the face, and the sign of the integral with them.
    double sum;
    BoundaryIntegral const result = integrateAlongLoops(*this, *form, &sum);
    if (result == BoundaryIntegral::CORRUPT) return ERR_FAILURE;
    if (result == BoundaryIntegral::DONE) {
      *volume = sum;
      return ERR_SUCCESS;
    }
    A_WARN(5, "Analytic volume computation failed; resorting to a numerical approximation.");
  }

  Owner<FacetedTopology> const facets = makeMeasuringFacets(*this);
  if (!facets) return A_FAIL(ERR_FAILURE, 5, "Faceting failed in Face::integrateVolume2Form.");
  XYZ const apex = point ? XYZ(point) : XYZ();
  double sum = 0;
  sampleFacets(*this, *facets, [&](XYZ const& pnt, XYZ const& piece) { sum += vecDot(piece, pnt - apex) / 3; });
  *volume = sum;
  return ERR_SUCCESS;
}

Err integrateMoment(Face const& face, XYZ const& point, XYZ* moment, double* volume) {
  Owner<FacetedTopology> const facets = makeMeasuringFacets(face);
  if (!facets) return ERR_FAILURE;
  *moment = XYZ();
  *volume = 0;
  // The centre of a cone lies at three quarters of its height.
  sampleFacets(face, *facets, [&](XYZ const& pnt, XYZ const& piece) {
    double const share = vecDot(piece, pnt - point) / 3;
    *moment = *moment + (pnt - point) * (share * 3 / 4);
    *volume += share;
  });
  if (!face.isPlanar() || std::fabs(*volume) <= DOUBLE_EPS) return ERR_SUCCESS;

  // What lies between the facets and round sides: else the ends of thin bars wouldn't fit their shafts.
  double whole;
  if (Err err = face.integrateVolume2Form(point, &whole)) return err;
  *moment = *moment * (whole / *volume);
  *volume = whole;
  return ERR_SUCCESS;
}
