// Loops of lines through given points.
#pragma once

#include <initializer_list>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/loops/SurfaceQuiltLoop.h"

inline OwnerArr<GCurve> makeLines(std::initializer_list<XYZ> pnts) {
  OwnerArr<GCurve> lines;
  for (XYZ const* pnt = pnts.begin() + 1; pnt != pnts.end(); ++pnt) lines.append(new GLine(pnt[-1], *pnt));
  return lines;
}

// Line i lies on the patch (firstPatch + i, 0), or with -1 all lie on the seed.
inline SurfaceQuiltLoop makeLoop(std::initializer_list<XYZ> pnts, bool open, int firstPatch = -1) {
  OwnerArr<GCurve> lines = makeLines(pnts);
  Arr<std::pair<int, int>> patchIdxs;
  if (firstPatch >= 0)
    for (int i = 0; i < lines.size(); ++i) patchIdxs.append({firstPatch + i, 0});
  SurfaceQuiltLoop loop;
  (void)loop.set(nullptr, lines, nullptr, open, &patchIdxs);
  return loop;
}

inline XYZ getEnd(GCurve const& curve, int end) {
  XYZ pnt;
  curve.getEnd(end, pnt);
  return pnt;
}
