/*
 * Sets up a draw context on a recording host and turns what the host wrote down into plain lists
 * that tests can compare. The constructor ties the context to the view; after a print,
 * getPolylines and getRegions pick their kind of entry out of the log in the order it was drawn.
 */
#include "VHLR/printing/SamplePrint.h"

#include <algorithm>

SamplePrint::SamplePrint() {
  GContextViewportInfo info;
  // The context is declared after the view and so is destroyed before it, which keeps this pointer
  // good for the context's whole life.
  info.view = &m_view;
  info.drawProvider = new GDrawProvider;
  info.siftFlags = SiftModelDefault;
  m_context.setViewportInfo(&info);
}

std::vector<SamplePrint::Polyline> SamplePrint::getPolylines() const {
  std::vector<Polyline> polylines;
  for (GRecordingContext::Entry const& entry : m_host.log()) {
    if (entry.type != GRecordingContext::POLYLINE) continue;
    Polyline& polyline = polylines.emplace_back();
    for (double const(&point)[3] : entry.pnts) polyline.m_points.emplace_back(point);
    // Two values, for the start and the end of the polyline.
    std::copy_n(entry.params, 2, polyline.m_params);
    polyline.m_color = entry.color;
  }
  return polylines;
}

std::vector<GRecordingContext::Entry> SamplePrint::getRegions() const {
  std::vector<GRecordingContext::Entry> regions;
  std::copy_if(m_host.log().begin(), m_host.log().end(), std::back_inserter(regions),
               [](GRecordingContext::Entry const& entry) { return entry.type == GRecordingContext::REGION; });
  return regions;
}

// One list for each polyline, in the same order: a line from x = 0 to x = 60 gives {0, 60}.
std::vector<std::vector<double>> getXs(std::vector<SamplePrint::Polyline> const& polylines) {
  std::vector<std::vector<double>> xs;
  for (SamplePrint::Polyline const& polyline : polylines) {
    std::vector<double>& of = xs.emplace_back();
    for (XYZ const& point : polyline.m_points) of.push_back(point.x);
  }
  return xs;
}

// The parameters run from 0 to 1 along the line, so a piece that ends after 48 of 100 units ends
// at parameter 0.48.
Owner<GStoreLineVhlr> makeStoreLine(GLineAttrVhlr* attr, XYZ const& p0, XYZ const& p1, int numTransparent) {
  return Owner<GStoreLineVhlr>(new GStoreLineVhlr(attr, attr->m_color, p0, p1, 0, 1, numTransparent));
}
