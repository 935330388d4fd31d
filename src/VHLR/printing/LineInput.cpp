// Lines, points and filled polygons of the drawing code enter the hidden-line engine.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"

// Lines of one drawn curve are this far apart in the count of pieces.
static constexpr int PIECE_STEP = 3;

double const* GContextVhlr::getCurveParams(double const params[2]) {
  std::copy_n(params, 2, m_curveParams);
  m_curvePieceIndex += PIECE_STEP;
  return m_curveParams;
}

bool GContextVhlr::canTraceLines() {
  if (!m_disableLines) return bool(m_processor);
  if (getExport()) exportEnt(/*node=*/nullptr);
  return false;
}

void GContextVhlr::drawLine(double const p0[3], double const p1[3], double const params[2]) {
  RefPtr<GLineAttrVhlr> const attr = getOrCreateLineAttr();
  if (!canTraceLines()) return;
  XYZ from, to;
  localToPage(p0, from);
  localToPage(p1, to);
  double const* const range = getCurveParams(params);
  m_processor->traceLine(attr.get(), from, to, range[0], range[1]);
  ++m_numDrawnLines;
}

void GContextVhlr::drawPoint(double const pnt[3]) {
  if (!canTraceLines()) return;
  RefPtr<GLineAttrVhlr> const attr = getOrCreateLineAttr();
  XYZ onPage;
  localToPage(pnt, onPage);
  m_processor->tracePoint(attr.get(), onPage);
  ++m_numDrawnLines;
}

void GContextVhlr::drawPolyline(Arr<double[3]> const& points, double const params[2], double const fractions[2],
                                bool filled) {
  if (!canTraceLines()) return;
  if (filled) return drawFilledPolygon(points);
  int const count = points.size();
  if (count < 2) return;
  if (count == 2) return drawLine(points[0], points[1], params);

  findPagePoints(points);
  RefPtr<GLineAttrVhlr> const attr = getOrCreateLineAttr();
  double const* const range = getCurveParams(params);
  PumpFork& pump = m_processor->getForkPump();
  pump.reserve(count);
  // The ends lie inside the first and the last segment's share.
  double const step = (range[1] - range[0]) / (count - 1);
  double from = range[0] + step * fractions[0];
  double to = range[0] + step;
  for (int i = 1; i < count; ++i) {
    if (i == count - 1) to = range[1] - (1 - fractions[1]) * step;
    m_processor->forkLineToTrace(pump, attr.get(), m_xyzs[i - 1], m_xyzs[i], from, to);
    from = to;
    to += step;
  }
  m_numDrawnLines += count;
  m_xyzs.clear();
}

void GContextVhlr::drawFilledPolygon(Arr<double[3]> const& points) {
  if (points.size() < 3) return;
  m_crFaceId = findCrFaceId();
  RefPtr<GPolymeshAttrVhlr> const attr = createPolymeshAttr();
  findPagePoints(points);
  m_processor->tracePolygon(attr.get(), m_xyzs, XYZ(0, 0, 1));
  m_numDrawnTraingles += points.size() - 2;
  m_xyzs.clear();
  m_crFaceId = 0;
}

void GContextVhlr::findPagePoints(Arr<double[3]> const& points) {
  m_xyzs.resize(points.size());
  for (int i = 0; i < points.size(); ++i) localToPage(points[i], m_xyzs[i]);
}
