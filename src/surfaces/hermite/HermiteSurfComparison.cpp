/*
 * Decides whether two surfaces coincide within the vertex tolerance, by testing places chosen from
 * the nodes of Hermite grids. One entry point samples a surface and a Hermite surface at equal
 * parameters; the other tries up to eight pairings of two grids. For a pairing, a Trial derives
 * the parameter map, the comparator must be given that map, and node pairs are then compared until
 * one fails. Optional results are reset before the input is checked, and a plain mismatch leaves
 * them so and returns success.
 */
#include "surfaces/hermite/HermiteSurfComparison.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

namespace {

struct Outputs {
  bool* coincident;
  bool* foundMap;
  TrfUV* map;
  bool* orientationsAgree;
  bool* exactlyCoincident;

  void reset() const {
    for (bool* flag : {coincident, foundMap, orientationsAgree, exactlyCoincident})
      if (flag) *flag = false;
    if (map) map->identity();
  }
};

double getVertexTol(TessEpsCntrl const* tols) { return (tols ? *tols : TessEpsCntrl()).getVertexEps(); }

}

Err hermiteSurfaceApproximatesSurface(Surface const* pSurf1, HermiteSurf const* pSurf2, bool* pCoincident,
                                      Trf const* pTrf, bool* pFoundTransform, TrfUV* pTrfUV2ToUV1,
                                      bool* pOrientationsAgree, TessEpsCntrl const* pTessEps,
                                      bool* pExactlyCoincident) {
  Outputs const outputs{pCoincident, pFoundTransform, pTrfUV2ToUV1, pOrientationsAgree, pExactlyCoincident};
  outputs.reset();
  if (!pSurf1 || !pSurf2 || !pCoincident || !pSurf2->isValid())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for hermiteSurfaceApproximatesSurface.");

  double const tol = getVertexTol(pTessEps);
  bool isExact = true;
  // Both surfaces are sampled at the same parameters, and only the first one's point is
  // transformed. isExact is captured by reference and stays true only while each sample so far
  // lies within DOUBLE_EPS; a NaN distance fails both comparisons.
  auto const isClose = [&](UV const& uv) {
    double P1[3], P2[3];
    pSurf1->evaluate(uv, P1);
    if (pTrf) pTrf->transformPoint(P1);
    pSurf2->evaluate(uv, P2);
    double const dist = vecDist(P1, P2);
    isExact = isExact && dist <= DOUBLE_EPS;
    return dist <= tol;
  };
  Arr<double> u, v;
  if (pSurf2->getParams(0, u) || pSurf2->getParams(1, v)) return ERR_FAILURE;
  if (u.empty() || v.empty()) return ERR_FAILURE;  // a stored surface may be damaged
  for (int i = 0; i < u.size(); ++i)
    for (int j = 0; j < v.size(); ++j)
      if (!isClose(UV(u[i], v[j]))) return ERR_SUCCESS;
  // Agreement at the nodes says nothing of the cells between them, so their centres are tried too.
  // Parameters 0, 2, 4 in u and 0, 1 in v give the centres (1, 0.5) and (3, 0.5).
  for (int i = 1; i < u.size(); ++i)
    for (int j = 1; j < v.size(); ++j)
      if (!isClose(UV((u[i - 1] + u[i]) * 0.5, (v[j - 1] + v[j]) * 0.5))) return ERR_SUCCESS;

  *pCoincident = true;
  if (pExactlyCoincident) *pExactlyCoincident = isExact;
  if (pFoundTransform) *pFoundTransform = true;
  // One corner decides for the whole surface. Normals whose dot product is zero or negative count
  // as disagreeing.
  if (pOrientationsAgree) {
    double N1[3], N2[3];
    UV const corner(u.front(), v.front());
    pSurf1->evaluate(corner, nullptr, nullptr, nullptr, N1);
    if (pTrf) pTrf->transformVector(N1);
    pSurf2->evaluate(corner, nullptr, nullptr, nullptr, N2);
    *pOrientationsAgree = vecDot(N1, N2) > 0;
  }
  return ERR_SUCCESS;
}

namespace {

struct NodeMatch {
  bool isClose = false, isExact = false, sameOrientation = false;
};

// Compares two Hermite surfaces near a pair of nodes: not only the points there, but also where they would be half a step
// away by the derivatives.
class HermiteSurfNodeComparator {
 public:
  // The surfaces and the transform are kept by reference and pointer, so they must outlive the
  // comparator. setTrfUV2ToUV1 has to be called before compare, which reads the map and the images
  // it sets.
  HermiteSurfNodeComparator(HermiteSurf const& surf1, HermiteSurf const& surf2, UV const& steps, Trf const* trf,
                            double tol, bool wantsOrientation)
      : m_surf1(surf1),
        m_surf2(surf2),
        m_halfSteps(steps * 0.5),
        m_trf(trf),
        m_tol(tol),
        m_wantsOrientation(wantsOrientation) {}

  // From the second surface's parameters to the first's.
  void setTrfUV2ToUV1(TrfUV const& map) {
    m_map = map;
    // Rounding in the extents of equal grids doesn't count.
    bool const isShift = map.isTranslation();
    // The images carry the chain rule: if the second grid spans 0 to 2 in u and the first 0 to 4,
    // the image of (1, 0) is (2, 0), and the first surface is differentiated along that vector.
    m_images[0] = isShift ? UV(1, 0) : map.m_u;
    m_images[1] = isShift ? UV(0, 1) : map.m_v;
  }

  NodeMatch compare(UV const& uv1, UV const& uv2) const {
    NodeMatch match;
    UV mapped = uv2;
    // Nodes are paired by index, so their parameters must agree as well. For grids 0, 1, 4 and 0,
    // 2, 4 the middle node maps to 2 instead of 1, and the pair is refused even if the points
    // coincide.
    if (m_map.transformPoint(mapped) || !almostEqual(mapped.u, uv1.u) || !almostEqual(mapped.v, uv1.v)) return match;

    Place const place1 = evaluate(m_surf1, mapped), place2 = evaluate(m_surf2, uv2);
    XYZ const gap = place2.P - move(place1.P);
    if (!(gap.length() <= m_tol)) return match;

    double const hu = m_halfSteps.u, hv = m_halfSteps.v;
    UV const &a = m_images[0], &b = m_images[1];
    auto const getChange = [&](XYZ const& second, XYZ const& first) { return second - turn(first); };
    // Second-order Taylor expansion of the gap, half a step ahead in both u and v. If the surfaces
    // differ at the node only in their u tangents, by 0.01, then hu = 0.5 gives a gap of 0.005.
    XYZ const gapAside = gap + getChange(place2.alongFirst({1, 0}), place1.alongFirst(a)) * hu +
                         getChange(place2.alongFirst({0, 1}), place1.alongFirst(b)) * hv +
                         (getChange(place2.alongSecond({1, 0}, {1, 0}), place1.alongSecond(a, a)) * (hu * hu) +
                          getChange(place2.alongSecond({1, 0}, {0, 1}), place1.alongSecond(a, b)) * (2 * hu * hv) +
                          getChange(place2.alongSecond({0, 1}, {0, 1}), place1.alongSecond(b, b)) * (hv * hv)) *
                             0.5;
    match.isClose = gapAside.length() <= m_tol;
    match.isExact = match.isClose && gap.length() <= DOUBLE_EPS && gapAside.length() <= DOUBLE_EPS;
    if (!match.isClose || !m_wantsOrientation) return match;
    double const cosine = vecDot(turn(place1.N), place2.N);
    // A dot product within DOUBLE_EPS of zero has no clear sign: it counts as not the same
    // orientation and draws a warning, but the match stands.
    match.sameOrientation = cosine > DOUBLE_EPS;
    if (std::abs(cosine) <= DOUBLE_EPS)
      A_WARN(8,
             "Strange case: Hermite surfaces are geometrically coincident near a node but have orthogonal normal "
             "vectors. Please file a SPR.");
    return match;
  }

 private:
  struct Place {
    XYZ P, N;
    double D1[2][3], D2[2][2][3];

    XYZ alongFirst(UV const& dir) const { return XYZ(D1[0]) * dir.u + XYZ(D1[1]) * dir.v; }
    // The second derivative applied to two directions. The mixed derivatives are taken as equal,
    // so D2[1][0] is not read. With a = b = (2, 0) the result is four times D2[0][0].
    XYZ alongSecond(UV const& a, UV const& b) const {
      return XYZ(D2[0][0]) * (a.u * b.u) + XYZ(D2[0][1]) * (a.u * b.v + a.v * b.u) + XYZ(D2[1][1]) * (a.v * b.v);
    }
  };

  Place evaluate(HermiteSurf const& surface, UV const& uv) const {
    Place place;
    surface.evaluate(uv, place.P, place.D1, place.D2, m_wantsOrientation ? &place.N.x : nullptr);
    return place;
  }
  XYZ move(XYZ pnt) const {
    if (m_trf) m_trf->transformPoint(pnt);
    return pnt;
  }
  XYZ turn(XYZ vec) const {
    if (m_trf) m_trf->transformVector(vec);
    return vec;
  }

  HermiteSurf const &m_surf1, &m_surf2;
  TrfUV m_map;
  UV m_images[2];  // of the second surface's unit vectors
  UV m_halfSteps;
  Trf const* m_trf;
  double m_tol;
  bool m_wantsOrientation;
};

// The parameters of a surface and their range.
struct Grid {
  Arr<double> params[2];

  explicit Grid(HermiteSurf const& surface) {
    for (int i = 0; i < 2; ++i) (void)surface.getParams(i, params[i]);
  }
  int size(int dir) const { return params[dir].size(); }
  double extent(int dir) const { return params[dir].back() - params[dir].front(); }
  double getMeanStep(int dir) const { return extent(dir) / (size(dir) - 1); }
};

// One way in which the grids may correspond: u and v exchanged or not, and either direction of the second surface reversed.
struct Trial {
  Grid const &grid1, &grid2;
  bool exchanged;
  bool reversed[2];

  int partner(int dir2) const { return exchanged ? 1 - dir2 : dir2; }

  TrfUV getMap() const {
    UV images[2], shift;
    for (int dir2 = 0; dir2 < 2; ++dir2) {
      int const dir1 = partner(dir2);
      Arr<double> const &params1 = grid1.params[dir1], &params2 = grid2.params[dir2];
      // The map is fixed by sending the ends of the second range to the ends of the first. For 1
      // to 3 reversed onto 0 to 4 the scale is -2 and the shift 4 + 2 = 6, so 1 goes to 4 and 3
      // goes to 0.
      double const scale = grid1.extent(dir1) / grid2.extent(dir2) * (reversed[dir2] ? -1 : 1);
      images[dir2][dir1] = scale;
      shift[dir1] = (reversed[dir2] ? params1.back() : params1.front()) - scale * params2.front();
    }
    TrfUV map;
    map.setVectors(images[0], images[1], shift);
    return map;
  }

  // The parameters of the first surface at the node that corresponds to one of the second.
  UV getPlace1(int const (&node2)[2]) const {
    UV uv;
    for (int dir2 = 0; dir2 < 2; ++dir2) {
      int const last = grid2.size(dir2) - 1;
      uv[partner(dir2)] = grid1.params[partner(dir2)][reversed[dir2] ? last - node2[dir2] : node2[dir2]];
    }
    return uv;
  }

  // Whether all nodes match, and how.
  bool run(HermiteSurfNodeComparator const& comparator, bool* isExact, bool* someAgree, bool* someOppose) const {
    *isExact = true;
    *someAgree = *someOppose = false;
    for (int i = 0; i < grid2.size(0); ++i)
      for (int j = 0; j < grid2.size(1); ++j) {
        NodeMatch const match = comparator.compare(getPlace1({i, j}), UV(grid2.params[0][i], grid2.params[1][j]));
        // One failed node rejects the pairing; the three results then cover just the nodes seen so
        // far and must be ignored.
        if (!match.isClose) return false;
        *isExact = *isExact && match.isExact;
        (match.sameOrientation ? *someAgree : *someOppose) = true;
      }
    return true;
  }
};

}

Err hermiteSurfacesAreCoincident(HermiteSurf const* pSurf1, HermiteSurf const* pSurf2, bool* pCoincident,
                                 Trf const* pTrf, bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                 TessEpsCntrl const* pTessEps, bool* pExactlyCoincident) {
  Outputs const outputs{pCoincident, pFoundTransform, pTrfUV2ToUV1, pOrientationsAgree, pExactlyCoincident};
  outputs.reset();
  if (!pSurf1 || !pSurf2 || !pCoincident || !pSurf1->isValid() || !pSurf2->isValid())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for hermiteSurfacesAreCoincident.");

  Grid const grid1(*pSurf1), grid2(*pSurf2);
  bool const fits[2] = {grid1.size(0) == grid2.size(0) && grid1.size(1) == grid2.size(1),
                        grid1.size(0) == grid2.size(1) && grid1.size(1) == grid2.size(0)};
  if (!fits[0] && !fits[1]) return ERR_SUCCESS;
  UV steps;
  for (int i = 0; i < 2; ++i) {
    if (grid1.size(i) < 2 || grid2.size(i) < 2 || !(grid2.extent(i) > DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate domain for Hermite surface.");
    steps[i] = std::max(grid1.getMeanStep(i), grid2.getMeanStep(i));
    if (!(steps[i] > DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurfNodeComparator constructor.");
  }

  HermiteSurfNodeComparator comparator(*pSurf1, *pSurf2, steps, pTrf, getVertexTol(pTessEps), pOrientationsAgree);
  // The unexchanged, unreversed pairing comes first, so it wins when a symmetric surface matches
  // in several ways.
  for (bool const exchanged : {false, true})
    for (bool const uReversed : {false, true})
      for (bool const vReversed : {false, true}) {
        if (!fits[exchanged]) continue;
        Trial const trial{grid1, grid2, exchanged, {uReversed, vReversed}};
        TrfUV const map = trial.getMap();
        comparator.setTrfUV2ToUV1(map);
        bool isExact, someAgree, someOppose;
        if (!trial.run(comparator, &isExact, &someAgree, &someOppose)) continue;

        // Set before the orientation check, so surfaces with mixed relative orientations still
        // report their map although pCoincident stays false.
        if (pFoundTransform) *pFoundTransform = true;
        if (pTrfUV2ToUV1) *pTrfUV2ToUV1 = map;
        if (pOrientationsAgree && someAgree && someOppose)
          return A_FAIL(ERR_FAILURE, 5, "Coincident Hermite surfaces have varying relative orientations.");
        if (pOrientationsAgree) *pOrientationsAgree = someAgree;
        *pCoincident = true;
        if (pExactlyCoincident) *pExactlyCoincident = isExact;
        return ERR_SUCCESS;
      }
  return ERR_SUCCESS;
}
