#include "VHLR/silhouettes/FinishSilhouettes.h"

#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/DrawDebugModes.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "pictor/nodes/GLod.h"
#include "topology/faces/Face.h"

void removeDegenerateSilhouettes(OwnerArr<GPolyLine>& polylines, Arr<Arr<double[2]>>* uvLoops) {
  double const tol = 0.1 * TessEpsCntrl().getVertexEps();
  for (int i = polylines.size() - 1; i >= 0; --i) {
    Arr<double[3]> const& points = polylines[i]->getCoords();
    auto const isAtFirst = [&](double const* pnt) { return vecDistSqr(pnt, points[0]) <= tol * tol; };
    if (!std::all_of(points.begin(), points.end(), isAtFirst)) continue;
    polylines.remove(i);
    if (uvLoops) uvLoops->remove(i);
  }
}

namespace {

double findPushEps(SilhouetteViewInfo const& view) {
  GLod lod;
  lod.word = GLod::LOD_PUSHED_SILHOUETTES | GLod::LOD_TRIANGLES | GLod::LOD_ALWAYS;
  if (view.capToTessTol) lod.word |= GLod::LOD_PAPER_SPACE;
  if (view.lodBit26) lod.word |= GLod::LOD_FINER_THAN_DEFAULT;
  lod.word |= uint32_t(view.lodLevel & 15) << 20;
  return GFace::calculatePushPointEps(lod);
}

double findMaxPushDist(SilhouetteViewInfo const& view, Face const* face) {
  XYZ centre, dir;
  if (face->evaluateAtCenterOfEnvelope(centre)) return 0;
  view.getViewDirThroughPoint(centre, dir);
  return GFace::calculateMaxPushDist(dir);
}

}

void addPushedSilhouettes(SilhouetteViewInfo const& view, Face const* face, OwnerArr<GPolyLine> const& polylines,
                          Arr<Arr<double[2]>> const* uvLoops, OwnerArr<GPolyLine>* pushed) {
  bool const isAskedFor = view.cachePushedSilhouettes && view.projectionMethod != ProjectionPerspective &&
                          !DebugModes::DontCachePushedSilhouettes.isSet();
  if (!isAskedFor || !pushed || polylines.empty() || !uvLoops || uvLoops->empty()) return;
  double const eps = findPushEps(view), maxDist = findMaxPushDist(view, face);
  pushed->resize(polylines.size());
  for (int i = polylines.size() - 1; i >= 0; --i) {
    GPolyLine const& source = *polylines[i];
    int const numPnts = source.getNumCoords();
    auto copy = std::make_unique<GPolyLine>();
    copy->assignGInfo(source);
    copy->m_flags = source.m_flags;
    copy->m_extra = source.m_extra;
    XYZ dir;
    view.getViewDirThroughPoint(source.getCoord(numPnts / 2), dir);
    Arr<XYZ> points(numPnts);
    for (int j = 0; j < numPnts; ++j) {
      GFace::pushPointTowardViewSrc(dir, eps, maxDist, source.getCoord(j), (*uvLoops)[i][j], points[j]);
    }
    copy->setCoord(points);
    pushed->set(i, copy.release());
  }
}
