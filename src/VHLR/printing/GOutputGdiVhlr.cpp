#include "VHLR/printing/GOutputGdiVhlr.h"

#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

static void warnOfMissing() { A_WARN(8, "Not implemented in this context."); }

void GOutputGdiVhlr::drawPolymesh(FacetedTopology const* mesh) { m_context->drawPolymesh(mesh); }
void GOutputGdiVhlr::drawTriangle(double const*, double const*, double const*) { warnOfMissing(); }
void GOutputGdiVhlr::drawPolyline(Arr<double[3]> const& points, double const params[2], double const fractions[2],
                                  bool filled) {
  m_context->drawPolyline(points, params, fractions, filled);
}
void GOutputGdiVhlr::drawRegion(Arr<int> const& counts, Arr<double[3]> const& points) {
  m_context->drawRegion(counts, points);
}
void GOutputGdiVhlr::drawLine(double const p0[3], double const p1[3], double const params[2]) {
  m_context->drawLine(p0, p1, params);
}
void GOutputGdiVhlr::drawPoint(double const p[3]) { m_context->drawPoint(p); }
void GOutputGdiVhlr::drawOutline(Outline const& outline) { m_context->drawOutline(outline); }
void GOutputGdiVhlr::drawBitmap(GContextBitmapDrawInfo const& info) { m_context->drawBitmap(info); }
void GOutputGdiVhlr::drawPointCloud(GContextPointCloudDrawInfo const&) {}

void GSolidOutputGdiVhlr::drawPolymesh(FacetedTopology const*) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawTriangle(double const*, double const*, double const*) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawPolyline(Arr<double[3]> const&, double const*, double const*, bool) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawRegion(Arr<int> const&, Arr<double[3]> const&) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawLine(double const p0[3], double const p1[3], double const params[2]) {
  m_context->drawLine(p0, p1, params);
}
void GSolidOutputGdiVhlr::drawPoint(double const*) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawOutline(Outline const&) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawBitmap(GContextBitmapDrawInfo const&) { warnOfMissing(); }
void GSolidOutputGdiVhlr::drawPointCloud(GContextPointCloudDrawInfo const&) {
  A_WARN(8, "Not implemented in GOutputVhlr.");
}
