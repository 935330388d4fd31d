#include "curves/loops/CurveLoopMeasures.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GOutliner.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveLoop";

extern "C" int dbgDrawCurveInternal(GCurve const* curve, int);  // of the graphics library

double CurveLoop::exactLengthSlowlyComputed_() const {
  double length = 0;
  for (Owner<GCurve> const& curve : m_curves) {
    if (curve)
      length += curve->exactLengthSlowlyComputed();
    else
      A_WARN(5, "Null curve in CurveLoop iterator.");
  }
  return length;
}

// Sides may consist of several lines.
bool CurveLoop::isRectangular(Surface const& surface, double (*corners)[2]) const {
  if (!surface.isKindOf(Plane::s_GetARunTimeClass()) || m_curves.empty()) return false;
  int numCorners = 0;
  for (int i = 0; i < numCurves(); ++i) {
    GLine const* const line = curveCast<GLine>(m_curves[i].get());
    GLine const* const next = curveCast<GLine>(m_curves[(i + 1) % numCurves()].get());
    if (!line || !next) return false;
    if (std::abs(vecDot(line->getVec(), next->getVec())) > DOUBLE_EPS) {
      if (!vecsAreParallel(line->getVec(), next->getVec())) return false;
      continue;
    }
    if (numCorners % 2 == 0 && numCorners < 4) {
      XYZ corner;
      line->getEnd(1, corner);
      if (surface.projectPntToSurf(corner, corners[numCorners / 2], nullptr)) return false;
    }
    ++numCorners;
  }
  bool isOpen = true;  // the loop's own flag needn't be up to date
  return numCorners == 4 && !computeContinuityAndClosure(/*isContinuous=*/nullptr, &isOpen) && !isOpen;
}

bool CurveLoop::isCurveLoopRectangular_(Plane const& plane) const {
  double corners[2][2];
  return isRectangular(plane, corners);
}

double CurveLoop::getRectangularWidth_(Plane const& plane) const {
  double corners[2][2];
  return isRectangular(plane, corners) ? std::abs(corners[1][0] - corners[0][0]) : 0;
}

double CurveLoop::getRectangularHeight_(Plane const& plane) const {
  double corners[2][2];
  return isRectangular(plane, corners) ? std::abs(corners[1][1] - corners[0][1]) : 0;
}

static void writeBox(Outline const& box, double* minCorner, double* maxCorner) {
  std::copy_n(box.m_min, 3, minCorner);
  std::copy_n(box.m_max, 3, maxCorner);
}

bool computeCurveLoopBBox(CurveLoop const* loop, double (*box)[3], DBView const*) {
  vecZero(box[0]);
  vecZero(box[1]);
  if (!loop) return false;
  Outline whole;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    Outline outline;
    if (!GOutliner::computeOutline(curve.get(), &outline)) whole.add(outline);
  }
  if (whole.isEmpty()) return false;
  writeBox(whole, box[0], box[1]);
  return true;
}

Err estimateCurveLoopBBox(CurveLoop const* loop, double* minCorner, double* maxCorner, bool endsOnly) {
  if (!loop || !minCorner || !maxCorner || loop->numCurves() == 0) return ERR_FAILURE;
  Outline whole;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (!curve) continue;
    Outline box;
    if (endsOnly) {
      XYZ ends[2];
      curve->getEnds(ends[0], ends[1]);
      for (XYZ const& end : ends) whole.addPoint(end);
    } else if (!curve->computeSegmentBBox(curve->getEndParam(0), curve->getEndParam(1), box.m_min, box.m_max)) {
      whole.add(box);
    }
  }
  writeBox(whole, minCorner, maxCorner);
  return whole.isEmpty() ? ERR_FAILURE : ERR_SUCCESS;
}

bool isCurveLoopDegenerateHack(CurveLoop const& loop) {
  GLine const* const first = curveCast<GLine>(loop.first());
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    GLine const* const line = curveCast<GLine>(curve.get());
    if (!first || !line || !vecsAreParallel(first->getVec(), line->getVec())) return false;
    XYZ start;
    line->getEnd(0, start);
    if (first->pntLineDist(start) > DOUBLE_EPS) return false;
  }
  return true;
}

Err polyLineFromCurveLoop(CurveLoop const* loop, TessellationTols const& tols, Owner<GPolyLine>* out) {
  if (!loop || !out) return ERR_BAD_ARGUMENTS;
  Arr<double[3]> pnts, pntsOfCurve;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (!curve) continue;
    if (tessellateCurve(curve.get(), tols, nullptr, &pntsOfCurve)) return ERR_FAILURE;
    pnts.appendAll(pntsOfCurve);
  }
  out->reset(new GPolyLine);
  (*out)->setCoord(pnts);
  return ERR_SUCCESS;
}

Err dbgDrawCurveLoopInternal(CurveLoop const* loop) {
  if (!loop) return ERR_FAILURE;
  for (Owner<GCurve> const& curve : loop->getCurves())
    if (int const code = curve ? dbgDrawCurveInternal(curve.get(), 0) : 0) return static_cast<Err>(code);
  return ERR_SUCCESS;
}
