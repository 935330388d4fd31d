/*
 * Passes drawing calls on to a target after cutting them with the clipper of the context's current
 * view. The clipper is looked up at each call, so a change of viewport counts from the next call
 * on; without a view or clipper everything goes through unchanged. What is inside is drawn from
 * the caller's own data, what is outside is dropped, and what is clipped is drawn from the kept
 * pieces. Points, outlines, bitmaps and point clouds are never cut, only drawn whole or dropped.
 */
#include "pictor/draw/ClipInterface.h"
#include "pictor/draw/GContext.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GView.h"

static ClipInterface* getClipper(GContext const* context) {
  GView const* view = context->getGView();
  return view ? view->getClipper() : nullptr;
}

// The cut mesh lives only until this call returns, so the target must not hold on to the pointer.
void GClippedOutput::drawPolymesh(FacetedTopology const* mesh) {
  Owner<FacetedTopology> kept;
  ClipInterface* clipper = getClipper(m_context);
  NodeClipStatus const status = clipper ? clipper->clipPolyMesh(mesh, kept) : NodeClipInside;
  if (status == NodeClipInside) m_target->drawPolymesh(mesh);
  if (status == NodeClipClipped && kept) m_target->drawPolymesh(kept.get());
}

// Goes through the clipper as a mesh of one facet, since the rest of a triangle may need several:
// with one corner cut off, four corners remain, which take two triangles.
void GClippedOutput::drawTriangle(double const a[3], double const b[3], double const c[3]) {
  ClipInterface* clipper = getClipper(m_context);
  if (!clipper) return m_target->drawTriangle(a, b, c);
  Owner<FacetedTopology> mesh = FacetedTopology::createFacetedTopology(), kept;
  int const facet[3] = {mesh->addPoint(a), mesh->addPoint(b), mesh->addPoint(c)};
  mesh->addFacet(facet);
  NodeClipStatus const status = clipper->clipPolyMesh(mesh.get(), kept);
  if (status == NodeClipInside) m_target->drawTriangle(a, b, c);
  if (status != NodeClipClipped || !kept) return;
  for (int i = 0; i < kept->numFacets(); ++i) {
    double corners[3][3];
    kept->getFacetPnts(i, corners);
    m_target->drawTriangle(corners[0], corners[1], corners[2]);
  }
}

void GClippedOutput::drawPolyline(Arr<double[3]> const& pnts, double const params[2], double const fractions[2],
                                  bool filled) {
  ClipInterface* clipper = getClipper(m_context);
  if (!clipper) return m_target->drawPolyline(pnts, params, fractions, filled);
  // A filled outline is cut as an area, which gives one polygon again; cut as a line it would fall
  // into open pieces that can't be filled. The polygon keeps the params and fractions of the
  // whole.
  if (filled) {
    Arr<double[3]> polygon;
    NodeClipStatus const status = clipPolygon(*clipper, pnts, polygon);
    if (status == NodeClipOutside) return;
    return m_target->drawPolyline(status == NodeClipInside ? pnts : polygon, params, fractions, filled);
  }
  Arr<Arr<double[3]>> pieces;
  Arr<double[2]> pieceParams, pieceFractions;
  NodeClipStatus const status = clipper->clipPolyLine(pnts, nullptr, &pieces, params, &pieceParams, &pieceFractions);
  if (status == NodeClipInside) m_target->drawPolyline(pnts, params, fractions, filled);
  if (status != NodeClipClipped) return;
  // The clipper may return fewer params or fractions than pieces; the rest then take the params of
  // the whole line and the default fractions.
  for (int i = 0; i < pieces.size(); ++i)
    m_target->drawPolyline(pieces[i], i < pieceParams.size() ? pieceParams[i] : params,
                           i < pieceFractions.size() ? pieceFractions[i] : g_params, filled);
}

// The polygons lie one after another in pnts, with counts giving the length of each. Each is cut
// by itself, and the remaining ones go out in a single call with new counts.
void GClippedOutput::drawRegion(Arr<int> const& counts, Arr<double[3]> const& pnts) {
  ClipInterface* clipper = getClipper(m_context);
  if (!clipper) return m_target->drawRegion(counts, pnts);
  Arr<int> keptCounts;
  Arr<double[3]> keptPnts, corners, kept;
  int first = 0;
  for (int const count : counts) {
    corners.clear();
    for (int i = 0; i < count; ++i) corners.append(pnts[first + i]);
    // Moved on before a polygon can be skipped: with counts 4 and 3, the second begins at point 4
    // even if the first is cut off.
    first += count;
    NodeClipStatus const status = clipPolygon(*clipper, corners, kept);
    if (status == NodeClipOutside) continue;
    Arr<double[3]> const& polygon = status == NodeClipInside ? corners : kept;
    keptCounts.append(polygon.size());
    keptPnts.appendAll(polygon);
  }
  if (!keptCounts.empty()) m_target->drawRegion(keptCounts, keptPnts);
}

void GClippedOutput::drawLine(double const p0[3], double const p1[3], double const params[2]) {
  ClipInterface* clipper = getClipper(m_context);
  if (!clipper) return m_target->drawLine(p0, p1, params);
  // The clipper works on copies, so a line that is inside is drawn with exactly the caller's
  // values. The three arrays run in step, with one entry for each piece.
  XYZ start(p0), end(p1);
  double range[2] = {params[0], params[1]};
  Arr<double[3]> starts, ends;
  Arr<double[2]> ranges;
  NodeClipStatus const status = clipper->clipLine(start, end, range, &starts, &ends, &ranges);
  if (status == NodeClipInside) m_target->drawLine(p0, p1, params);
  if (status != NodeClipClipped) return;
  for (int i = 0; i < starts.size(); ++i) m_target->drawLine(starts[i], ends[i], ranges[i]);
}

void GClippedOutput::drawPoint(double const p[3]) {
  ClipInterface* clipper = getClipper(m_context);
  if (!clipper || clipper->clipPoint(p) != NodeClipOutside) m_target->drawPoint(p);
}

// A box that is partly cut off is still drawn in full.
void GClippedOutput::drawOutline(Outline const& box) {
  ClipInterface* clipper = getClipper(m_context);
  if (!clipper || clipper->checkNodeBox(box) != NodeClipOutside) m_target->drawOutline(box);
}

// The anchor alone decides, whatever the size of the image. It is read even without a clipper, so
// info.bitmap must not be null.
void GClippedOutput::drawBitmap(GContextBitmapDrawInfo const& info) {
  ClipInterface* clipper = getClipper(m_context);
  double anchor[3];
  info.bitmap->getCoord(anchor);
  if (!clipper || clipper->clipPoint(anchor) != NodeClipOutside) m_target->drawBitmap(info);
}

// Whole, unless all of it is cut off.
void GClippedOutput::drawPointCloud(GContextPointCloudDrawInfo const& info) {
  ClipInterface* clipper = getClipper(m_context);
  Outline box;
  // A cloud that can't tell its outline is drawn, as nothing shows it to be outside.
  bool const isOutside = clipper && info.cloud->getOutline(&box) && clipper->checkNodeBox(box) == NodeClipOutside;
  if (!isOutside) m_target->drawPointCloud(info);
}
