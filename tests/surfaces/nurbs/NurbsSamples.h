// Imported NURBS surfaces for tests and benches.
#pragma once

#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "surfaces/nurbs/NurbsSurfaceData.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"

// A curve of control points: one direction of a surface's net.
struct NurbsProfile {
  int degree;
  std::vector<double> knots;
  std::vector<XYZ> pnts;
  std::vector<double> weights = {};
};

template <class T>
Arr<T> toArr(std::vector<T> const& values) {
  Arr<T> result;
  for (T const& value : values) result.append(value);
  return result;
}

// Points with v fastest; no weights: 1 each.
inline Owner<TempImportNurbsSurf> makeNurbsSurf(int degreeU, int degreeV, std::vector<double> const& knotsU,
                                                std::vector<double> const& knotsV, std::vector<XYZ> const& pnts,
                                                std::vector<double> const& weights = {},
                                                bool reverseOrientation = false) {
  return TempImportNurbsSurf::create(*NurbsSurfaceData::create(degreeU, degreeV, toArr(knotsU), toArr(knotsV),
                                                               toArr(pnts), toArr(weights), reverseOrientation));
}

// Turns a profile by quarters about the z axis. The profile runs in v, or with `swap` in u.
inline Owner<TempImportNurbsSurf> makeRevolvedNurbsSurf(NurbsProfile const& profile, int quarters, bool swap = false,
                                                        bool reverseOrientation = false) {
  // The corners of a square around the circle and the middles of its sides.
  double const square[8][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  int const numAround = 2 * quarters + 1, numAlong = int(profile.pnts.size());
  std::vector<double> knots = {0};
  for (int i = 0; i <= quarters; ++i) knots.insert(knots.end(), 2, i);
  knots.push_back(quarters);

  std::vector<XYZ> pnts(numAround * numAlong);
  std::vector<double> weights(pnts.size());
  for (int i = 0; i < numAround; ++i)
    for (int j = 0; j < numAlong; ++j) {
      int const at = swap ? j * numAround + i : i * numAlong + j;
      XYZ const& pnt = profile.pnts[j];
      pnts[at] = XYZ(pnt.x * square[i % 8][0], pnt.x * square[i % 8][1], pnt.z);
      weights[at] = (i % 2 == 0 ? 1 : std::sqrt(0.5)) * (profile.weights.empty() ? 1 : profile.weights[j]);
    }
  if (swap) return makeNurbsSurf(profile.degree, 2, profile.knots, knots, pnts, weights, reverseOrientation);
  return makeNurbsSurf(2, profile.degree, knots, profile.knots, pnts, weights, reverseOrientation);
}

inline NurbsProfile getNurbsLine(XYZ const& from, XYZ const& to) { return {1, {0, 0, 1, 1}, {from, to}}; }

// The half circle of radius 2 about (x, 0, 0) in the x-z plane, from below to above.
inline NurbsProfile getNurbsHalfCircle(double x) {
  double const w = std::sqrt(0.5);
  return {2,
          {0, 0, 0, 1, 1, 2, 2, 2},
          {XYZ(x, 0, -2), XYZ(x + 2, 0, -2), XYZ(x + 2, 0, 0), XYZ(x + 2, 0, 2), XYZ(x, 0, 2)},
          {1, w, 1, w, 1}};
}

// The whole circle, from its outermost point.
inline NurbsProfile getNurbsCircle(double x) {
  double const w = std::sqrt(0.5);
  return {2,
          {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4},
          {XYZ(x + 2, 0, 0), XYZ(x + 2, 0, 2), XYZ(x, 0, 2), XYZ(x - 2, 0, 2), XYZ(x - 2, 0, 0), XYZ(x - 2, 0, -2),
           XYZ(x, 0, -2), XYZ(x + 2, 0, -2), XYZ(x + 2, 0, 0)},
          {1, w, 1, w, 1, w, 1, w, 1}};
}

// A wavy sheet over the unit square of its parameters, with weights and inner knots, in coordinates of the frame.
inline Owner<TempImportNurbsSurf> makeWavyNurbsSurf(Frame const& frame = Frame()) {
  Trf const toWorld(frame.m_x, frame.m_y, frame.m_z, frame.m_origin);
  std::vector<XYZ> pnts;
  std::vector<double> weights;
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 4; ++j) {
      XYZ pnt(i, 1.5 * j, 0.3 * ((i + 2 * j) % 3));
      toWorld.transformPoint(pnt);
      pnts.push_back(pnt);
      weights.push_back(1 + 0.2 * ((2 * i + j) % 3));
    }
  return makeNurbsSurf(3, 2, {0, 0, 0, 0, 0.5, 1, 1, 1, 1}, {0, 0, 0, 0.4, 1, 1, 1}, pnts, weights);
}
